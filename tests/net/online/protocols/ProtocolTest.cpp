/*
 * Checks the bytes that the generated calls send and how they take in their answers, then the
 * match records, the library's lifetime and its clock. In the Stubs tests a scripted service
 * stands at the other end: a call sends a request, Hear returns its bytes, and Answer feeds back
 * bytes written by hand. One call context serves all calls of a test, so each call has to be
 * finished and released before the next.
 */
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "net/features/MatchInfo.h"
#include "net/online/protocols/MatchRecords.h"
#include "net/online/protocols/ProtocolClients.h"
#include "net/online/protocols/QuazalInitializer.h"

#include "../../../kits/online/ScriptedService.h"

using namespace Quazal;

namespace
{
struct Stubs : testing::Test
{
    // The client is bound to the station of a back end that is already logged in, and a protocol
    // can send only once it has been added to that client.
    Stubs()
    {
        service.LogIn(backEnd);
        client.Bind(backEnd.GetStation());
        client.AddProtocol(&matches, matches.Id);
        client.AddProtocol(&stats, stats.Id);
    }

    // The length counts what follows it. With no parameters that is 1 byte of protocol, 4 of call
    // id and 4 of method, so 9. The id is read from the context, so the call must come before
    // this.
    Bytes Head(const char* lengthAndProtocol) const
    {
        return Hex(lengthAndProtocol) + BytesOf(call.GetCallId());
    }

    // The code is read before MakeAvailable releases the context for the next call.
    OnlineKit::ResultCode Answer(const Bytes& results)
    {
        service.Answer(call, results);
        call.Wait();
        const OnlineKit::ResultCode code = call.GetResultCode();
        call.MakeAvailable();
        return code;
    }

    ScriptedService service;
    RendezVous backEnd;
    MatchMakingClient client;
    OstraMatchBundlingProtocolClient matches;
    HVN_StatsProtocolClient stats;
    ProtocolCallContext call;
};

TEST_F(Stubs, RequestsHaveTheirBytes)
{
    ASSERT_TRUE(CallGetAutomatchMaps(&call, &matches, nullptr));
    EXPECT_EQ(service.Hear(), Head("09000000 eb") + Hex("09000000"));
    // An answer repeats the number of its method with 0x8000 added, so 9 comes back as 09800000,
    // low byte first.
    Answer(Hex("09800000 00000000"));

    ASSERT_TRUE(CallDestroyParty(&call, &matches, 5));
    EXPECT_EQ(service.Hear(), Head("0d000000 eb") + Hex("0b000000 05000000"));
    Answer(Hex("0b800000"));

    ASSERT_TRUE(CallRemovePartyMember(&call, &matches, 5, 6, 1, 0));
    EXPECT_EQ(service.Hear(), Head("17000000 eb") + Hex("0c000000 05000000 06000000 0100 00000000"));
    Answer(Hex("0c800000"));

    ASSERT_TRUE(CallGetLeaderboard(&call, &stats, 1, 2, u"r", u"", u"g", u"", u"w", true, nullptr, nullptr));
    // A text is a 16-bit length that counts the closing zero, then its UTF-16 units: "r" is 0200
    // 7200 0000, and an empty text is 0100 0000.
    EXPECT_EQ(service.Hear(), Head("2c000000 ef") + Hex("04000000 01000000 02000000 0200 7200 0000 0100 0000"
                                                        "0200 6700 0000 0100 0000 0200 7700 0000 01"));
}

TEST_F(Stubs, AResultThatNobodyWantsIsStillConsumed)
{
    std::vector<uint32_t> ids{99};
    std::vector<MatchAdvertisement> rows;
    MatchAdvertisement row;
    row.Name = u"ford";
    // The null pointer stands for the second result, a list of texts. Its bytes must still be
    // read, or the rows after it would be taken from the wrong place.
    CallQueryMatch(&call, &matches, 0, &ids, nullptr, &rows);

    EXPECT_EQ(Answer(Hex("01800000 01000000 05000000 01000000 0200 6d00 0000") + BytesOf(std::vector{row})),
              OnlineKit::Result::Success);
    // The 99 is gone: a result replaces what the list held.
    EXPECT_EQ(ids, std::vector<uint32_t>{5});
    EXPECT_EQ(rows.at(0).Name, u"ford");
}

TEST_F(Stubs, AnAnswerToAnotherMethodFailsTheCall)
{
    CallReportPings(&call, &matches, {}, {});
    EXPECT_EQ(Answer(Hex("15800000")), OnlineKit::Result::Success);
    CallReportPings(&call, &matches, {}, {});
    // ReportPings is method 0x15, so an answer for 0x16 is not taken.
    EXPECT_EQ(Answer(Hex("16800000")), OnlineKit::Result::NotImplemented);

    // A list would be written over the flag.
    bool isInvited = false;
    // This call is method 0x11, and the answer belongs to method 1.
    CallExtendInvitation(&call, &matches, u"bert", 0, u"", &isInvited);
    EXPECT_EQ(Answer(Hex("01800000 01000000 05000000")), OnlineKit::Result::NotImplemented);
}

TEST_F(Stubs, NothingIsSentWithoutAReadyContextOrAClient)
{
    // Each call has its own number, so the bytes heard show that only the third went out. The
    // fourth finds the context still busy with it.
    EXPECT_FALSE(CallDestroyParty(nullptr, &matches, 1));
    EXPECT_FALSE(CallDestroyParty(&call, nullptr, 2));
    EXPECT_TRUE(CallDestroyParty(&call, &matches, 3));
    EXPECT_FALSE(CallDestroyParty(&call, &matches, 4));
    EXPECT_EQ(service.Hear(), Head("0d000000 eb") + Hex("0b000000 03000000"));

    // Taking the protocol away cancels the call that is still waiting, and the next one ends in
    // ConnectionFailure.
    client.RemoveProtocol(&matches);
    EXPECT_EQ(call.GetState(), call.CallCancelled);
    EXPECT_FALSE(call.MakeAvailable() && CallDestroyParty(&call, &matches, 5));
    EXPECT_EQ(call.GetResultCode(), OnlineKit::Result::ConnectionFailure);
}

TEST(MatchRecords, AMatchHasItsBytes)
{
    Net::MatchInfo match;
    match.name = u"n";
    match.mapName = u"m";
    match.settings = "k";
    match.hasPassword = true;
    match.password = u"p";
    match.slots.resize(4);
    match.modInfo = {"a", "b", "c", 1, 2, 3, 1};
    match.matchType = 14;

    OnlineKit::Message fields;
    Net::BuildMatchGame(match, false)->Write(fields);
    EXPECT_EQ(Bytes(fields.GetBytes().begin(), fields.GetBytes().end()),
              Hex("00000000 00000000 00000000 0100 0400 00000000 00000000 10000000 00000000 0200 6e00 0000"
                  "0200 6d00 0000 0200 6b00 0000 01 0200 7000 0000 0400 0100 0000 0000 0100 0000"
                  "0200 6100 0000 0200 6200 0000 0200 6300 0000 01000000 02000000 03000000 01 0e00"
                  "00 00000000 0100 0000 ffff ffff 0100 0000 0100 0000 0000000000000000 00000000 0000"));

    // The record's id has 32 bits, so only the low half of the match id remains.
    match.matchId = 0x500000007;
    EXPECT_EQ(Net::BuildMatchGame(match, true)->ID, 7u);
    EXPECT_NE(Net::BuildMatchGame(match, true)->SlotsText, u"");
    GatheringHolder holder;
    EXPECT_EQ(Net::BuildRankingHolder(holder, 0).Get()->Description, u"Competition_BASIC_MATCH");
}

TEST(QuazalInitializer, TheLastOneOutReportsTheMemory)
{
    Fault::TestLog log;
    {
        const QuazalInitializer first;
        // The temporary initializer is gone at the end of this line, but `first` still holds the
        // library. The gathering is declared after `first` and so is freed before the memory is
        // reported.
        const auto gathering = (QuazalInitializer(), std::make_unique<Gathering>());
        EXPECT_TRUE(OnlineKit::IsInitialized());
    }
    EXPECT_FALSE(OnlineKit::IsInitialized());
    EXPECT_TRUE(log.Contains("0 currently allocated, 2 allocations"));
}

TEST(QuazalInitializer, TheClockGoesOnAcrossItsWrap)
{
    Plat::FakeClock clock;
    Plat::Time::SetClock(&clock);
    const QuazalInitializer initializer;
    const uint64_t start = SystemClock::GetTime();
    // The three sleeps add up to 0x150000000, which is past the 32-bit range. Reading the clock
    // after each keeps the gap between two readings below one full turn.
    for (int i = 0; i < 3; ++i)
    {
        clock.Sleep(0x70000000);
        SystemClock::GetTime();
    }
    EXPECT_EQ(SystemClock::GetTime() - start, 3 * 0x70000000ull);
    // The fake clock is a local variable, so it must be taken out before it ends.
    Plat::Time::SetClock(nullptr);
}
}
