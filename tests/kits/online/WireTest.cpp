/*
 * Compares values with their exact bytes, in both directions, and feeds the readers with broken
 * input. Numbers are little-endian, and lists and texts begin with a count. A message keeps its
 * position and its error flag from one read to the next, so the order of the reads must follow the
 * order of the bytes.
 */
#include "kits/online/OstraRecords.h"

#include "ScriptedService.h"

using namespace OnlineKit;
using namespace Quazal;

namespace
{
Message MessageOf(const Bytes& bytes)
{
    return Message::FromBytes(bytes.data(), bytes.size());
}

// 32 zero bytes and an empty text, 36 bytes in all. A Ranking adds 8 more, which gives the length
// 0x2c, or 44, expected below.
const Bytes EmptyGathering = Bytes(32, 0) + Hex("0100 0000");

TEST(Wire, ValuesHaveTheirBytes)
{
    // The count of a text includes its terminator: 3 for u"ab", 1 for an empty text, and 0 for a
    // String that holds none.
    EXPECT_EQ(BytesOf(String(u"ab")), Hex("0300 6100 6200 0000"));
    EXPECT_EQ(BytesOf(String(u"")), Hex("0100 0000"));
    EXPECT_EQ(BytesOf(String()), Hex("0000"));
    EXPECT_EQ(BytesOf(std::vector<uint32_t>{1, 2, 0x01020304}), Hex("03000000 01000000 02000000 04030201"));
    EXPECT_EQ(BytesOf(Bytes{}, Bytes{9}, true, uint16_t(258)), Hex("00000000 01000000 09 01 0201"));
    EXPECT_EQ(BytesOf(GatheringStats{5, 3, {1.0f}}), Hex("05000000 03000000 01000000 0000803f"));
    EXPECT_EQ(BytesOf(GatheringHolder(new Ranking)),
              BytesOf(String(u"Ranking")) + Hex("2c000000") + EmptyGathering + Hex("0100 0000 00000000"));
    // The count has 16 bits, so a longer text is cut to 65,535 units.
    EXPECT_EQ(BytesOf(String(std::u16string(70000, u'x'))).size(), 2u + 2 * 65535);
}

TEST(Wire, AListedMatchIsReadFieldByField)
{
    // Nearly every field has a value of its own, so two fields read in the wrong order would show.
    // The flag is sent as 7 and must still read as true.
    Message message =
        MessageOf(Hex("01000000 02000000 03000000 0200 6e00 0000 0400 0500 07 0600 0200 6100 0000"
                      "0200 6200 0000 0200 6300 0000 08000000 09000000 0a000000 0200 7300 0000"
                      "0200 7400 0000 01"));
    MatchAdvertisement row;
    Read(message, row);

    EXPECT_FALSE(message.HasError() || message.GetRemaining());
    EXPECT_EQ(std::tie(row.GatheringID, row.AdvertisedID, row.AdvertisedCount, row.MapIndex, row.dataCRC,
                       row.appBinaryCRC, row.modDllCRC),
              std::tuple(1, 2, 4, 6, 8, 9, 10));
    EXPECT_TRUE(row.MatchFlag && row.isDevMode);
    EXPECT_TRUE(row.Name == u"n" && row.modName == u"a" && row.modVersion == u"b" && row.modDllFile == u"c" &&
                row.SlotsText == u"s" && row.MatchText == u"t");
}

TEST(Wire, ReadersKeepWhatWasNotSentAndReplaceLists)
{
    // The count 0 leaves the text alone, while the list of one replaces both old entries. Only ff
    // ee remain for the next number: they fill its two low bytes, turning 0x11111111 into
    // 0x1111eeff, and the last number gets nothing.
    Message message = MessageOf(Hex("0000 01000000 05000000 ffee"));
    String text = u"kept";
    std::vector<uint32_t> list{1, 2};
    uint32_t cut = 0x11111111, missing = 42;
    ReadAll(message, text, list);
    EXPECT_FALSE(message.HasError());
    ReadAll(message, cut, missing);

    EXPECT_EQ(text, u"kept");
    EXPECT_EQ(list, std::vector<uint32_t>{5});
    EXPECT_EQ(cut, 0x1111eeffu);
    EXPECT_EQ(missing, 42u);
    EXPECT_TRUE(message.HasError());
}

TEST(Wire, LyingCountsAreErrors)
{
    Message hugeList = MessageOf(Hex("ffffffff 01020304"));
    std::vector<LeaderboardEntry> rows(1);
    Read(hugeList, rows);
    EXPECT_TRUE(hugeList.HasError() && rows.empty());

    Message hugeText = MessageOf(Hex("ffff 6100 6200"));
    String text;
    Read(hugeText, text);
    EXPECT_TRUE(hugeText.HasError());

    // The size is so close to the top of 32 bits that adding it to the position would wrap around
    // and seem to fit.
    Message hugeObject = MessageOf(BytesOf(String(u"Gathering"), 0xFFFFFFF0u) + EmptyGathering);
    GatheringHolder holder;
    Read(hugeObject, holder);
    EXPECT_TRUE(hugeObject.HasError() && !holder.Get());
}

TEST(Wire, HoldersWithinHoldersHaveABottom)
{
    Bytes nested = BytesOf(GatheringHolder(new Gathering));
    for (int i = 0; i < 100; ++i)
    {
        // Each round wraps the former bytes as the only entry in the list of a Competition. The
        // reader must stop with an error instead of following all hundred levels.
        const Bytes fields = EmptyGathering + Hex("0000 01000000") + nested;
        nested = BytesOf(String(u"Competition"), uint32_t(fields.size())) + fields;
    }
    Message message = MessageOf(nested);
    GatheringHolder holder;
    Read(message, holder);
    EXPECT_TRUE(message.HasError());
}

TEST(Wire, AHolderStaysInStepWithLongerAndUnknownObjects)
{
    auto* game = new OstraMatchGame;
    game->MapName = u"ford";
    game->MatchValue5 = 5;
    const Bytes unknown = BytesOf(GatheringHolder(game));
    const Bytes longer = BytesOf(String(u"Gathering"), 38u) + EmptyGathering + Hex("aaaa");
    // The same unknown object stands before and after the longer one, which carries two bytes more
    // than a Gathering has. Its stated length lets the reader skip what it cannot read. The final
    // 0x2a comes out as 42 only if nothing was skipped wrongly.
    Message message = MessageOf(unknown + longer + unknown + Hex("2a"));
    GatheringHolder first(new Gathering), second, third;
    uint8_t last = 0;

    ReadAll(message, first, second);
    // With the prototype registered, the bytes that just gave an empty holder give a real object.
    // It is a local, so it is unregistered before the test ends.
    const OstraMatchGame prototype;
    ASSERT_TRUE(RegisterPrototype(&prototype));
    EXPECT_FALSE(RegisterPrototype(&prototype));
    ReadAll(message, third, last);
    EXPECT_TRUE(UnregisterPrototype(u"OstraMatchGame"));
    EXPECT_FALSE(UnregisterPrototype(u"Ranking"));

    EXPECT_FALSE(message.HasError() || first.Get());
    EXPECT_TRUE(second.Get()->IsExactly(u"Gathering"));
    EXPECT_TRUE(third.Get()->IsKindOf(u"Gathering") && !third.Get()->IsKindOf(u"Competition"));
    EXPECT_EQ(dynamic_cast<OstraMatchGame&>(*third.Get()).MatchValue5, 5);
    EXPECT_EQ(last, 42);
}

TEST(StationURL, KeepsWhatItDoesNotKnowAndRefusesWhatIsBroken)
{
    StationURL url(u"udp:/address=1.2.3.4;port=6112;PID=7;odd=x;type=3");
    EXPECT_EQ(url.GetAddress(), u"1.2.3.4");
    EXPECT_EQ(std::tuple(url.GetPort(), url.GetPrincipalId(), url.GetTypeBits()), std::tuple(6112, 7, 3));
    url.SetPrincipalId(9);
    EXPECT_EQ(url.GetText(), u"udp:/address=1.2.3.4;port=6112;odd=x;type=3;PID=9");

    for (const char16_t* broken : {u"", u"tcp:/address=1.2.3.4", u"udp:/address=1.2.3.4;port", u"udp:/=1"})
    {
        EXPECT_EQ(StationURL(broken).GetText(), u"");
    }
    // 71648 is 65536 + 6112, so cutting it to 16 bits would yield a believable port 6112. The
    // answer must be 0.
    EXPECT_EQ(StationURL(u"udp:/port=71648").GetPort(), 0);
}

int releasedByHook = 0;

TEST(MemoryManager, ABlockOutlivesItsHooks)
{
    // This allocator aligns to nothing.
    MemoryManager::SetHooks([](size_t size) -> void* { return new char[size + 1] + 1; },
                            [](void* block) { ++releasedByHook, delete[] (static_cast<char*>(block) - 1); });
    auto gathering = std::make_unique<Gathering>();
    MemoryManager::SetHooks(nullptr, nullptr);

    EXPECT_EQ(uintptr_t(gathering.get()) % 16, 0u);
    gathering.reset();
    EXPECT_EQ(releasedByHook, 1);
}
}
