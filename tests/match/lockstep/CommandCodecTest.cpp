/*
 * Fixes the byte format of world commands and checks that reading undoes writing. The first test
 * compares whole byte strings, the second sends commands through SerializeWorldCommand and
 * DeserializeWorldCommand, and the third feeds the reader cut and changed bytes. Whatever the
 * reader still accepts then is executed in a real world.
 */
#include "match/lockstep/CommandCodec.h"

#include "tests/kits/world/TestMatch.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

namespace
{
using Bytes = std::vector<uint8_t>;
using Receivers = std::vector<WorldCommandReceiver*>;

// A command that is too long gives no bytes: 17000 receivers of four bytes make 68000, and the two
// length bytes reach only to 65535.
Bytes Write(const WorldCommand& command)
{
    Bytes bytes;
    SerializeWorldCommand(command, bytes);
    return bytes;
}

/// Nothing that orders can be given to; only its kind and id count.
struct Address : WorldCommandReceiver
{
    Address(uint32_t kind, uint32_t id) : kind(kind), id(id) {}
    uint32_t GetReceiverKind() const override { return kind; }
    uint32_t GetReceiverID() const override { return id; }
    uint32_t kind, id;
};
}

TEST(CommandCodec, BytesAreFixed)
{
    Address squad(WorldCommandReceiver::SquadKind, 5), entity(WorldCommandReceiver::EntityKind, 0x123);
    Player player(Player::Base_PlayerID + 3);

    // The fourth byte holds the player in its lower seven bits, 0x7F for none, and the flag in the
    // top bit. 0x40 is a count of no receivers, and the last 0xFF stands for no custom data.
    EXPECT_EQ(Write({9, false, nullptr, {}}), Bytes({10, 0, 9, 0x7F, 0, 0, 0, 0, 0x40, 0xFF}));
    EXPECT_EQ(Write({9, true, nullptr, {}})[3], 0xFF);

    WorldCommand one(0x102, true, &player, {&squad});
    one.SetReserved({{1, 2, 3, 4}});
    one.SetCustomDataRaw(7, "ab", 2);
    // A single receiver has no count and is written with its high byte first. Of the type 0x102
    // only the low byte is written.
    EXPECT_EQ(Write(one), Bytes({16, 0, 2, 0x83, 1, 2, 3, 4, 0x20, 0, 0, 5, 7, 2, 'a', 'b'}));

    const Bytes two = Write({1, false, &player, {&squad, &entity}});
    // Several receivers follow a count, here 0x40 + 2, and each is written with its low byte
    // first.
    EXPECT_EQ(Bytes(two.begin() + 8, two.end()), Bytes({0x42, 5, 0, 0, 0x20, 0x23, 1, 0, 0x10, 0xFF}));

    const Bytes many = Write({1, false, nullptr, Receivers(300, &squad)});
    // A count of 64 or more takes two bytes with the top bit set: 300 is 0x012C and becomes 0x81,
    // 0x2C.
    EXPECT_EQ(Bytes(many.begin() + 8, many.begin() + 11), Bytes({0x81, 0x2C, 5}));
    EXPECT_EQ(many.size(), GetSerializedCommandSize(many));

    const Bytes data(40000);
    for (const auto& [length, head] :
         {std::pair{127u, Bytes{0x7F}}, {128u, Bytes{0x80, 0x80}}, {32767u, Bytes{0xFF, 0xFF}}})
    {
        WorldCommand command(1, false, nullptr, {});
        ASSERT_TRUE(command.SetCustomDataRaw(1, data.data(), length));
        const Bytes bytes = Write(command);
        EXPECT_EQ(Bytes(bytes.begin() + 10, bytes.begin() + 10 + ptrdiff_t(head.size())), head);
        EXPECT_EQ(bytes.size(), 10 + head.size() + length);
    }

    // longer than a length can tell
    EXPECT_TRUE(Write({1, false, nullptr, Receivers(17000, &squad)}).empty());
}

TEST(CommandCodec, ComesBackAsItWas)
{
    TestMatch::Match match;
    Player* me = match.GetPlayer(1);
    Squad* squad = match.AddSquad("sbps\\rifles", 1, 0, 0);
    const Bytes data(200, 7);
    // 63 is the largest count that fits into one byte and 64 the first that needs two.
    for (const size_t count : {0, 1, 2, 63, 64, 300})
    {
        WorldCommand command(4, true, me, Receivers(count, squad));
        command.SetReserved({{9, 8, 7, 6}});
        command.SetCustomDataRaw(1, data.data(), uint32_t(data.size()));
        const auto read = DeserializeWorldCommand(*match.world, Write(command));
        ASSERT_TRUE(read) << count;
        EXPECT_EQ(read->GetType(), 4u);
        EXPECT_TRUE(read->GetFlag());
        EXPECT_EQ(read->GetSender(), me);
        EXPECT_EQ(read->GetReserved().b[3], 6);
        EXPECT_EQ(read->GetCustomData(), data);
        EXPECT_FALSE(read->IsTrusted());
        ASSERT_EQ(read->GetReceiverCount(), count);
        for (uint32_t i = 0; i < count; ++i)
        {
            EXPECT_EQ(read->GetReceiver(i), squad);
        }
    }

    Address unknown(WorldCommandReceiver::EntityKind, 999);
    // A receiver that the world doesn't know is left out, and the command still counts with the
    // other.
    const auto read = DeserializeWorldCommand(*match.world, Write({1, false, nullptr, {&unknown, squad}}));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->GetReceiverCount(), 1u);
}

TEST(CommandCodec, MutatedBytesAreHarmless)
{
    TestMatch::Match match;
    Squad* squad = match.AddSquad("sbps\\rifles", 0, 0, 0);
    WorldCommand command(1, false, match.GetPlayer(0), {squad, squad});
    command.SetCustomDataRaw(1, "12345678", 8);
    const Bytes good = Write(command);

    for (size_t length = 0; length < good.size(); ++length)
    {
        Bytes cut(good.begin(), good.begin() + ptrdiff_t(length));
        EXPECT_FALSE(DeserializeWorldCommand(*match.world, cut)) << length;
        if (length >= 2) // the same with a length that claims to be right
        {
            // Cut to 20 bytes, the command now says 20, so the reader has to notice what is
            // missing inside.
            cut[0] = uint8_t(length);
            EXPECT_FALSE(DeserializeWorldCommand(*match.world, cut)) << length;
        }
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        if (const auto read = DeserializeWorldCommand(*match.world, mutator.Mutate(good)))
        {
            match.world->ExecuteCommand(*read);
        }
    }
    // A count that is larger than any command.
    EXPECT_FALSE(DeserializeWorldCommand(
        *match.world, Bytes({16, 0, 1, 0x7F, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0xFF})));
}
