/*
 * Checks the probing of stations and the search for the public address without sending a real
 * datagram. The fixture registers itself as the transport: what the manager wants to send lands in
 * a list, and a test turns entries of that list into answers and hands them back. Pass moves the
 * clock and then runs the pending work, so each resend and time limit falls on a known
 * millisecond.
 */
#include "kits/online/Nat.h"

#include "ScriptedService.h"
#include "tests/support/Mutator.h"

using namespace OnlineKit;
using namespace Quazal;

namespace
{
struct Probes : testing::Test, NATTransportAdapter
{
    Probes()
    {
        service.LogIn(backEnd);
        client.Bind(backEnd.GetStation());
        manager = client.GetConnectivityManager();
        manager->RegisterTransportAdapter(this);
    }

    bool GetPacketHeader(const uint8_t** data, uint32_t* size) override
    {
        static constexpr uint8_t header[] = {'Q', 'N', 'A', 0};
        *data = header;
        *size = sizeof header;
        return true;
    }

    void SendProbe(const StationURL& to, const uint8_t* bytes, uint32_t size) override
    {
        // Drops the four header bytes from GetPacketHeader, so that a stored probe can be given to
        // ReceiveProbe as it is.
        sent.emplace_back(to, Bytes(bytes + 4, bytes + size));
    }

    void Pass(int milliseconds)
    {
        clock.now += milliseconds;
        RunPendingWork();
    }

    // Makes an answer out of a sent probe: byte 4 holds the kind, and the numbers behind it stay
    // as sent, which is how the manager knows its own probes. The payload is a copy, so the list
    // is unchanged.
    bool Receive(Bytes payload, uint8_t kind, const Bytes& more = {})
    {
        payload[4] = kind;
        payload = payload + more;
        return manager->ReceiveProbe(payload.data(), payload.size(), u"udp:/address=9.9.9.9;port=9");
    }

    HandClock clock;
    ScriptedService service;
    RendezVous backEnd;
    NATTraversalClient client;
    ConnectivityManager* manager;
    ProtocolCallContext call;
    std::vector<std::pair<StationURL, Bytes>> sent;
};

TEST_F(Probes, TheUrlThatAnswersWinsAndSilenceEndsWithTheTime)
{
    URLProbeList list({StationURL(u"udp:/port=1;PID=1"), StationURL(u"udp:/port=3;PID=2"),
                       StationURL(u"udp:/port=2;PID=1")});
    ASSERT_TRUE(manager->ProbeStations(&call, list, 5000));
    Pass(0);
    // Probes are repeated every 500 milliseconds: none is due at 499, and all three go out again
    // at 500.
    Pass(499);
    ASSERT_EQ(sent.size(), 3u);
    Pass(1);
    ASSERT_EQ(sent.size(), 6u);

    Pass(20);
    Bytes guessed = sent[2].second;
    guessed[8] ^= 1;
    Receive(guessed, Probe::Pong);
    // This probe left at 0 and is answered at 520, hence the round trip of 520 for port 2. The
    // next answer belongs to a probe sent at 500 and would give 20, but PID 1 already has its
    // winner. The altered one before it counts for nothing.
    Receive(sent[1].second, Probe::Pong);
    Receive(sent[3].second, Probe::Pong);
    Pass(480);
    EXPECT_EQ(sent.size(), 7u); // only to the silent one
    EXPECT_EQ(call.GetState(), call.CallInProgress);

    // Now 5000 milliseconds have passed. Running out of time is still a success; a silent station
    // is marked by a round trip of -1.
    Pass(4000);
    ASSERT_EQ(call.GetState(), call.CallSuccess);
    EXPECT_EQ(std::tuple(list.probes[0].url.GetPort(), list.probes[0].roundTrip), std::tuple(2, 520));
    EXPECT_EQ(std::tuple(list.probes[1].url.GetPort(), list.probes[1].roundTrip), std::tuple(3, -1));
}

TEST_F(Probes, OthersAreAnsweredButNotWithoutEnd)
{
    const Bytes ping = Hex("484e5431 01000000 2a000000 00000000");
    EXPECT_FALSE(Receive({ping.begin(), ping.end() - 1}, Probe::Ping));
    // All 1000 are accepted, yet only 256 replies go out while the clock stands still.
    for (int i = 0; i < 1000; ++i)
    {
        EXPECT_TRUE(Receive(ping, Probe::Ping));
    }
    Pass(0);

    ASSERT_EQ(sent.size(), 256u);
    EXPECT_EQ(sent[0].first.GetAddress(), u"9.9.9.9");
    EXPECT_EQ(sent[0].second, Hex("484e5431 02000000 2a000000 00000000"));
}

TEST_F(Probes, TheServiceTellsThePublicAddress)
{
    StationURL url;
    ASSERT_TRUE(manager->FetchPublicURL(&call));
    Pass(0);
    Pass(3000);
    EXPECT_EQ(call.GetResultCode(), Result::NoPublicAddress);
    EXPECT_FALSE(manager->GetPublicURL(url));

    // Address and port come with the high byte first, unlike the other numbers here: 0x17e0 is
    // 6112. The PID is the 7 of the login, and a loopback address gets type 2 instead of 3.
    for (const auto& [seen, expected] :
         {std::pair{"c0000201 17e0", u"udp:/address=192.0.2.1;port=6112;PID=7;type=3"},
          std::pair{"7f000001 17e0", u"udp:/address=127.0.0.1;port=6112;PID=7;type=2"}})
    {
        ASSERT_TRUE(call.MakeAvailable() && manager->FetchPublicURL(&call));
        Pass(0);
        EXPECT_EQ(sent.back().first.GetPort(), service.port);
        Receive(sent.back().second, Probe::YourAddress, Hex(seen));
        call.Wait();
        ASSERT_TRUE(manager->GetPublicURL(url));
        EXPECT_EQ(url.GetText(), expected);
    }
}

TEST_F(Probes, UnbindingCancels)
{
    URLProbeList list({StationURL(u"udp:/port=1;PID=1")});
    manager->ProbeStations(&call, list, 5000);
    client.Unbind();
    EXPECT_EQ(call.GetState(), call.CallCancelled);
    EXPECT_FALSE(client.GetConnectivityManager());
}

TEST_F(Probes, MutatedOnesNeverKeepACallFromEnding)
{
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(100); ++round)
    {
        URLProbeList list(
            {StationURL(mutator.Pick(2) ? u"udp:/port=1;PID=1" : u"udp:/address=1.2.3.4;port=2;PID=2")});
        ASSERT_TRUE(call.MakeAvailable());
        ASSERT_TRUE(round % 2 ? manager->FetchPublicURL(&call) : manager->ProbeStations(&call, list, 3000));
        Pass(0);
        // With an address appended, the same bytes can pass for a reply to a ping or for the
        // service's answer.
        Bytes answer = sent.back().second + Hex("c0000201 17e0");
        for (int i = 0; i < 30; ++i)
        {
            answer[4] = uint8_t(1 + mutator.Pick(4));
            const Bytes bad = mutator.Mutate(answer);
            manager->ReceiveProbe(bad.data(), bad.size(), u"udp:/address=9.9.9.9;port=9");
        }
        Pass(0);
        // Longer than the 3000 milliseconds after which either kind of call gives up, so a call
        // still in progress here would never end.
        Pass(5000);
        ASSERT_NE(call.GetState(), call.CallInProgress);
    }
}
}
