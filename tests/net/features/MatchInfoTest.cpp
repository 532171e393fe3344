/*
 * Checks that match, slot, station, swap and statistics records survive the way to bytes or text
 * and back. One helper turns a record into bytes, which also serves to compare records, and
 * another builds a well-filled match as the common sample. Some tests fix the exact layout, while
 * others cut or mutate good input. Input that is refused must leave a match unchanged and empty
 * the output of the text readers.
 */
#include "net/features/MatchInfo.h"
#include "net/features/Seating.h"

#include <gtest/gtest.h>

#include "net/features/UserStats.h"
#include "tests/support/Mutator.h"

using namespace Net;

// Works for any record with a Write method. A failed write is reported but does not stop the test,
// so the bytes may then be incomplete.
template<class T> static ByteVector Bytes(const T& record)
{
    ByteVector bytes;
    ByteWriter writer(bytes);
    EXPECT_TRUE(record.Write(writer));
    return bytes;
}

// Sets most parts to something recognizable so that a lost one shows up in a comparison. The
// slots' indexes are left alone on purpose, because reading has to supply them.
static MatchInfo MakeMatch()
{
    MatchInfo match;
    match.matchId = 0x1122334455667788;
    match.host = UserId(7);
    match.url = "udp:/address=10.0.0.1;port=6112";
    match.hostData = {1, 2, 3};
    match.name = u"Gr\u00fc\u00dfe";
    match.maxPlayers = 2;
    match.service = AdvertisementInfo::Service::LocalNetwork;
    match.state = AdvertisementInfo::State::Setup;
    match.modInfo = {"Halvorn", "1.0", "halvorn", 1, 2, 3, 1};
    match.slots.resize(2);
    match.slots[0].user = UserId(7);
    match.slots[0].isReady = true;
    match.slots[1].type = SlotInfo::Type::Computer;
    match.stations.resize(1);
    match.stations[0].id = StationId(1);
    match.stations[0].players.resize(1);
    match.stations[0].players[0].preferences.customData = {9};
    match.password = u"secret";
    match.changeNumber = 5;
    match.removedPlayers.resize(1);
    match.removedPlayers[0].reason = RemovedPlayerInfo::Reason::Kicked;
    return match;
}

// Peers read these bytes, so a change in order or width breaks the exchange. Numbers go lowest
// byte first: user 0x0102030405060708 starts with 8 and ends with 1. A name is a four-byte count
// and then its UTF-16 units, here 1, 0, 0, 0, 0xAC, 0x20. The slot's index 5 is not sent.
TEST(MatchRecords, HaveTheBytesThatPeersExpect)
{
    SlotInfo slot;
    slot.index = 5;
    slot.type = SlotInfo::Type::Closed;
    slot.user = UserId(0x0102030405060708);
    slot.name = u"\u20ac";
    slot.team = 1;
    slot.side = 2;
    slot.army = 3;
    slot.rankLevel = 4;
    slot.rankMatchType = 5;
    slot.ping = 0x0607;
    slot.stationValue = 0x0809;
    slot.hostPing = 0x0A0B;
    slot.isReady = true;
    slot.customData = {0xFF};
    EXPECT_EQ(Bytes(slot), (ByteVector{8, 7, 6, 5, 4, 3, 2, 1,    1,    0, 0, 0, 0xAC, 0x20, 1, 2,
                                       3, 4, 5, 7, 6, 9, 8, 0x0B, 0x0A, 1, 1, 1, 0,    0,    0, 0xFF}));

    StationInfo station;
    station.url = "not sent";
    station.id = StationId(2);
    station.stationValue = 0x0304;
    const ByteVector bytes = Bytes(station);
    // 43 bytes in all, with no room for the url. The first is the low byte of the id, the last the
    // high byte of 0x0304.
    EXPECT_EQ(bytes.size(), 8u + 4 + 4 + (3 * 4 + 3 * 4 + 1) + 2);
    EXPECT_EQ(bytes[0], 2);
    EXPECT_EQ(bytes.back(), 3);

    // The empty braces in the middle turn into three bytes of 255 and a four-byte zero; each empty
    // name is just a zero count.
    SwapRequest swap{1, 2, UserId(3), u"", {}, 4, UserId(5), u""};
    const ByteVector expected{1,   0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255,
                              255, 0, 0, 0, 0, 4, 0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(Bytes(swap), expected);
}

TEST(MatchRecords, DescribeTheMatchToPeersButNotItsPassword)
{
    const MatchInfo sent = MakeMatch();
    const ByteVector bytes = Bytes(sent);

    // The password and the automatch flag are the reader's own and are not in the bytes, so they
    // must outlast the reading.
    MatchInfo match;
    match.password = u"typed";
    match.isAutomatch = true;
    ByteReader reader(bytes);
    ASSERT_TRUE(match.Read(reader));
    EXPECT_EQ(reader.GetRemaining(), 0u);
    // Writing the result again must give the same bytes, which covers the sent fields not checked
    // one by one.
    EXPECT_EQ(Bytes(match), bytes);
    EXPECT_EQ(match.password, u"typed");
    EXPECT_TRUE(match.isAutomatch);
    EXPECT_EQ(match.name, sent.name);
    // The index is not sent; it comes from the slot's place in the list.
    EXPECT_EQ(match.slots[1].index, 1u);
    EXPECT_EQ(match.slots[1].type, SlotInfo::Type::Computer);
    EXPECT_EQ(match.stations[0].players[0].preferences.customData, ByteVector{9});
}

TEST(MatchRecords, TellTheServiceOfTheirSeatsInOneLine)
{
    const MatchInfo match = MakeMatch();
    std::vector<SlotInfo> slots;
    ASSERT_TRUE(ReadSlotText(WriteSlotText(match.slots), slots));
    ASSERT_EQ(slots.size(), 2u);
    EXPECT_EQ(slots[0].user, UserId(7));
    EXPECT_EQ(slots[1].index, 1u);

    std::string otherVersion = WriteSlotText(match.slots);
    otherVersion[0] = 'B'; // 4 instead of 8
    // The slots still hold two entries from the good text, so the first bad one shows that a
    // failure clears them.
    for (const std::string& bad : {otherVersion, WriteSlotText(match.slots).substr(0, 12), std::string("?")})
    {
        EXPECT_FALSE(ReadSlotText(bad, slots));
        EXPECT_TRUE(slots.empty());
    }
    // Too many seats give an empty text, not a shortened one.
    EXPECT_EQ(WriteSlotText(std::vector<SlotInfo>(200)), "");

    // Two of eight seats carry the largest custom data. The last seat must still be readable.
    std::vector<SlotInfo> crowd(8, match.slots[0]);
    crowd[3].customData.resize(MaxSeatData);
    crowd[4].customData.resize(MaxSeatData);
    ASSERT_TRUE(ReadSlotText(WriteSlotText(crowd), slots));
    EXPECT_EQ(slots[7].user, UserId(7)) << "what some bring along hides nobody";
}

TEST(MatchRecords, StayAsTheyAreWhenADescriptionIsCutOrMutated)
{
    const ByteVector good = Bytes(MakeMatch());
    MatchInfo match;
    match.name = u"old";
    const ByteVector old = Bytes(match);
    // Tries every length short of the whole. Each one must be refused, even if only the last byte
    // is missing.
    for (size_t size = 0; size < good.size(); ++size)
    {
        ByteReader reader({good.data(), size});
        ASSERT_FALSE(match.Read(reader)) << size;
    }
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        const ByteVector bad = mutator.Mutate(good);
        ByteReader reader(bad);
        // Goes into a temporary because a mutation may still be a valid description. Nothing is
        // expected beyond getting through it.
        MatchInfo().Read(reader);
    }
    EXPECT_EQ(Bytes(match), old);
}

TEST(UserStats, TravelWithOneByteForTheirKind)
{
    UserStats stats{UserId(1), u"A", StatsKind::Full, {{2, 3, 4, 5, 6, 7, 8, 9, 10, 11}}};
    const ByteVector bytes = Bytes(stats);
    // User 8, name 4 + 2, kind 1, entry count 4, and one entry of 2 + 8 * 4, together 53. The kind
    // therefore stands at 8 + 4 + 2 = 14.
    EXPECT_EQ(bytes.size(), 8u + 4 + 2 + 1 + 4 + 2 + 8 * 4);
    EXPECT_EQ(bytes[14], 1);
    UserStats read;
    ByteReader reader(bytes);
    ASSERT_TRUE(read.Read(reader));
    // The level is the last of the ten values, so it is right only if those before it had the
    // right widths.
    EXPECT_EQ(read.entries[0].level, 11u);

    PartyStats party{5, {{UserId(1), u"A"}, {UserId(2), u"B"}}, stats.entries, StatsKind::Best};
    const ByteVector partyBytes = Bytes(party);
    PartyStats readParty;
    ByteReader partyReader(partyBytes);
    ASSERT_TRUE(readParty.Read(partyReader));
    EXPECT_EQ(readParty.members[1].name, u"B");
    EXPECT_EQ(readParty.kind, StatsKind::Best);
}

TEST(UserStats, AsTextComeBackWholeOrNotAtAll)
{
    UserStats stats{
        UserId(1), u"A", StatsKind::Full, {{.matchType = 2, .army = 3, .streak = -4, .level = 5}}},
        read;
    std::string text;
    ASSERT_TRUE(stats.ToString(text) && read.FromString(text));
    EXPECT_EQ(Bytes(read), Bytes(stats));
    // The previous call filled the record, so a cut text must also clear the user and the entries.
    EXPECT_FALSE(read.FromString(text.substr(0, text.size() - 4)));
    EXPECT_TRUE(read.user == UserId::None && read.entries.empty());
    // A hundred entries do not fit. The text still holds the earlier result and must come back
    // empty.
    stats.entries.resize(100);
    EXPECT_TRUE(!stats.ToString(text) && text.empty());
}

TEST(Slots, TheWorstPingOfTheirUsersCounts)
{
    std::vector<SlotInfo> slots(3);
    slots[0].ping = 900; // nobody sits there
    slots[1].user = slots[2].user = UserId(1);
    slots[1].ping = 80;
    slots[2].isPingEstimated = true;
    bool isEstimated = false;
    // The 900 of the empty seat is ignored. The highest ping, 80, is in slot 1, yet the estimate
    // in slot 2 marks the whole result as estimated.
    EXPECT_TRUE(GetHighestSlotPing(slots, isEstimated) == 80 && isEstimated);
    // Unreachable outranks any number and is no estimate, so the flag must be cleared again.
    slots[1].ping = SlotInfo::Unreachable;
    EXPECT_TRUE(GetHighestSlotPing(slots, isEstimated) == SlotInfo::Unreachable && !isEstimated);
}

TEST(MatchRecords, MutatedTextsFromTheServiceAreTakenWholeOrNotAtAll)
{
    const std::string seats = WriteSlotText(MakeMatch().slots);
    std::string numbers;
    ASSERT_TRUE(
        (UserStats{UserId(1), u"A", StatsKind::Full, {{2, 3, 4, 5, 6, 7, 8, 9, 10, 11}}}.ToString(numbers)));
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        // Both start empty in each round, so content after a failure would come from a half-read
        // text.
        std::vector<SlotInfo> slots;
        UserStats stats;
        EXPECT_TRUE(ReadSlotText(mutator.Mutate(seats), slots) || slots.empty());
        EXPECT_TRUE(stats.FromString(mutator.Mutate(numbers)) || stats.entries.empty());
    }
}
