/*
 * Runs the lock-steps of two to four stations over one hub and checks that they play the same
 * frames, whatever gets lost, is late or leaves. Send and Play feed and empty a station, while
 * messages travel only in Deliver; between these calls a test sets which of them are lost or held.
 * So the order of the calls is what each case is about. The last tests feed the pacer alone with
 * lengths of queues and need no hub.
 */
#include "Hub.h"
#include "kits/fault/TestLog.h"
#include "match/lockstep/P2PNetworkSynchronization.h"
#include "match/lockstep/SyncMessages.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

namespace
{
using Result = SynchronizationInterface::Result;

/// Stations without worlds: only what they agree on.
struct Lockstep
{
    explicit Lockstep(int count) : hub(count)
    {
        for (int i = 1; i <= count; ++i)
        {
            peers.push_back(std::make_unique<P2PNetworkSynchronization>(hub[i]));
            for (int k = 1; k <= count; ++k)
            {
                peers.back()->RegisterPeer(StationId(k), i == k);
            }
            // The same sum for all, so that no station counts as out of sync.
            peers.back()->SubmitChecksum(7);
            next.push_back(1);
        }
    }

    // Stations count from 1, the list from 0. The number is not checked.
    P2PNetworkSynchronization& operator[](int station) { return *peers[size_t(station - 1)]; }

    bool Send(int station)
    {
        SyncCommand command;
        command.frame = next[size_t(station - 1)];
        // Two bytes that tell whose command it is and for which frame; of the frame only the low
        // byte is kept.
        command.stations.push_back({StationId::Local, {uint8_t(station), uint8_t(command.frame)}});
        const bool isSent = (*this)[station].SendSyncCommand(command);
        // A refused command does not use up its frame number, so a test can simply try again after
        // the stations agree.
        next[size_t(station - 1)] += isSent;
        return isSent;
    }

    /// Frames that a station can go on by itself, with the number of stations in each: "333 22".
    std::string Play(int station)
    {
        std::string sizes;
        SyncCommand command;
        // Stops at the first frame that is not ready. One digit is added per frame, so the string
        // also shows how many were played.
        while ((*this)[station].GetSyncCommand(command) == Result::Ready)
        {
            sizes += std::to_string(command.stations.size());
        }
        return sizes;
    }

    Hub hub;
    std::vector<std::unique_ptr<P2PNetworkSynchronization>> peers;
    std::vector<uint32_t> next; // frame of the next command
};

// Gives the first one, or an empty value that fails the comparison in the test. Reading does not
// use the list up: it is called twice for the same station.
DroppedPeer GetDropped(P2PNetworkSynchronization& peer)
{
    std::vector<DroppedPeer> dropped;
    EXPECT_TRUE(peer.GetDroppedPeers(dropped));
    return dropped.empty() ? DroppedPeer{} : dropped.front();
}
}

TEST(PeerSynchronization, AgreesOnTheLastCommandOfAStation)
{
    Lockstep match(4);
    for (int frame = 0; frame < 3; ++frame)
    {
        for (int i = 1; i <= 4; ++i)
        {
            match.Send(i);
        }
    }
    // Station 4 is now one frame ahead of the others, which have sent three each.
    match.Send(4);
    match.hub.Deliver();

    // Two more of his commands come through to station 1 only.
    match.hub.loses = [](int from, int to) { return from == 4 && to != 1; };
    match.Send(4);
    match.Send(4);
    match.hub.Deliver();
    match.hub.loses = nullptr;
    EXPECT_EQ(match.Play(1), "444");

    match.hub.Remove(StationId(4));
    EXPECT_FALSE(match.Send(1)); // nobody goes on before they agree
    // Three frames are in store, but they are held back too until it is settled how far station 4
    // counts.
    EXPECT_EQ(match.Play(2), "");
    match.hub.Deliver();
    for (int frame = 4; frame <= 8; ++frame)
    {
        for (int i = 1; i <= 3; ++i)
        {
            EXPECT_TRUE(match.Send(i));
        }
    }
    match.hub.Deliver();
    // Frames 4 to 6 still have the commands of station 4, of which 5 and 6 reached only station 1;
    // then three stations remain. The others play from frame 1 and so get six frames of four.
    EXPECT_EQ(match.Play(1), "44433");
    for (const int i : {2, 3})
    {
        EXPECT_EQ(match.Play(i), "44444433");
    }
    for (const int i : {1, 2, 3})
    {
        EXPECT_EQ(GetDropped(match[i]).station, StationId(4));
        EXPECT_EQ(GetDropped(match[i]).frame, 8u);
    }
}

TEST(PeerSynchronization, AgreesAlthoughWhoKnewMostIsGoneToo)
{
    Lockstep match(4);
    match.hub.loses = [](int from, int to) { return from == 4 && to != 1; };
    match.Send(4);
    match.hub.Deliver();

    // Station 1 alone has the command. It hands it on to station 2, and goes before station 3 gets it.
    match.hub.loses = [](int from, int to) { return from == 1 && to == 3; };
    match.hub.Remove(StationId(4));
    match.hub.Deliver();
    match.hub.loses = nullptr;
    match.hub.Remove(StationId(1));
    match.hub.Deliver();
    for (const int i : {2, 3})
    {
        EXPECT_TRUE(match.Send(i));
        EXPECT_TRUE(match.Send(i));
    }
    match.hub.Deliver();
    // Whether the command counts in the end is left open. What matters is that both decide the
    // same.
    EXPECT_EQ(match.Play(2), match.Play(3));
    EXPECT_EQ(match[2].GetPeerCount(), 2u);
}

TEST(PeerSynchronization, AgreesAlthoughOneHasSettledTooEarly)
{
    Lockstep match(4);
    match.hub.loses = [](int from, int to) { return from == 4 && to != 3; };
    match.Send(4);
    match.hub.Deliver();
    match.hub.loses = nullptr;

    // Station 3 alone has the command and goes. It could hand it on to station 1, whose new vote is still on
    // its way to station 2 when that finds all votes equal.
    match.hub.Remove(StationId(4));
    // The votes of 1 and 2 get through first, and neither of them has the command.
    match.hub.holds = [](int from, int) { return from == 3; };
    match.hub.Deliver();
    // Now station 1 learns of the command, but its changed vote does not reach station 2.
    match.hub.holds = [](int, int to) { return to == 2; };
    match.hub.Deliver();
    match.hub.loses = [](int from, int) { return from == 3; };
    match.hub.Remove(StationId(3));
    match.hub.holds = nullptr;
    match.hub.Deliver();
    for (const int i : {1, 2})
    {
        EXPECT_TRUE(match.Send(i));
        EXPECT_TRUE(match.Send(i));
    }
    match.hub.Deliver();
    // Station 1 lets go of the command that it got late: frame 1 has only two stations on both
    // sides.
    EXPECT_EQ(match.Play(1), "22");
    EXPECT_EQ(match.Play(2), "22");
}

TEST(PeerSynchronization, WhoLosesTheOthersCannotPutThemOut)
{
    Lockstep match(3);
    // Only station 3 believes this; the hub still connects 1 and 2.
    match.hub[3].TellStationLeft(StationId(1), false, PeerLink::Cause::ConnectionLost); // so it seems to him
    match.hub.Deliver();
    match.hub.Remove(StationId(3));
    match.hub.Deliver();
    for (const int i : {1, 2})
    {
        EXPECT_TRUE(match.Send(i));
    }
    match.hub.Deliver();
    EXPECT_EQ(match.Play(1), "2");
    EXPECT_EQ(match.Play(2), "2");
    EXPECT_EQ(match[2].GetPeerCount(), 2u);
}

TEST(PeerSynchronization, OfTwoWorldsTheSmallerChecksumStays)
{
    Hub hub(2);
    std::vector<std::unique_ptr<P2PNetworkSynchronization>> peers;
    for (int i = 1; i <= 2; ++i)
    {
        peers.push_back(std::make_unique<P2PNetworkSynchronization>(hub[i]));
        peers.back()->RegisterPeer(StationId(1), i == 1);
        peers.back()->RegisterPeer(StationId(2), i == 2);
        // Gives 9 for station 1 and 8 for station 2, so here the one with the lower number has to
        // go.
        peers.back()->SubmitChecksum(uint32_t(10 - i));
        SyncCommand command;
        command.frame = 1;
        peers.back()->SendSyncCommand(command);
    }
    hub.Deliver();
    // Both report the same, station 1 about itself too.
    for (const auto& peer : peers)
    {
        SyncCommand command;
        peer->GetSyncCommand(command);
        std::vector<OutOfSyncReport> reports;
        ASSERT_TRUE(peer->GetOutOfSyncReports(reports));
        ASSERT_EQ(reports.size(), 1u);
        EXPECT_EQ(reports[0].station, StationId(1));
        EXPECT_EQ(reports[0].frame, 1u);
        EXPECT_EQ(reports[0].text, "Frame=1 Checksum: usi=1 (9) != ulGoodId=2 (8)");
    }
    EXPECT_FALSE(hub.IsThere(StationId(1)));
}

TEST(PeerSynchronization, ComplainsAboutOneWhoHoldsUpAll)
{
    Lockstep match(3);
    // Listens on station 2 beside its lock-step and notes the number in each complaint.
    struct Complaints : PeerLink::Listener
    {
        using Listener::Listener;
        void OnPeerMessage(uint32_t, StationId, PeerLink::Payload payload) override
        {
            if (SyncMessage::GetKind(payload) == SyncMessage::LagComplaint)
            {
                frames.push_back(SyncMessage::LagComplaintMessage::Read(payload).frames);
            }
        }
        void OnStationLeft(StationId, bool, PeerLink::Cause) override {}
        std::vector<uint32_t> frames;
    } heard(match.hub[2]);

    match.Send(1);
    match.Send(2);
    match.hub.Deliver();
    EXPECT_TRUE(match[1].IsPeerWaiting(StationId(3)));
    std::vector<size_t> after;
    // Station 3 has sent nothing, so each Play fails at once and is one vain attempt. Complaints
    // come with the fourth and the ninth, and the number in them goes from 2 to 4.
    for (int attempt = 1; attempt <= 9; ++attempt)
    {
        match.Play(1);
        match.hub.Deliver();
        after.push_back(heard.frames.size());
    }
    EXPECT_EQ(after, (std::vector<size_t>{0, 0, 0, 1, 1, 1, 1, 1, 2}));
    EXPECT_EQ(heard.frames, (std::vector<uint32_t>{2, 4}));
}

TEST(PeerSynchronization, SurvivesNoiseAndMutatedMessagesOfAPeer)
{
    const Fault::TestLog log;
    Mutator mutator;
    Lockstep match(4);
    std::vector<std::vector<uint8_t>> samples; // of play, and of the agreement on a station that is gone
    // Taken before the noise starts, with commands and the agreement after station 4 has left;
    // then switched off, so that noise does not become a sample.
    match.hub.overhears = [&](uint32_t, const auto& payload) { samples.push_back(payload); };
    for (int i = 1; i <= 4; ++i)
    {
        match.Send(i);
    }
    match.hub.Remove(StationId(4));
    match.hub.Deliver();
    match.hub.overhears = nullptr;
    for (int i = 0; i < Mutator::Rounds(20000); ++i)
    {
        std::vector<uint8_t> payload(mutator.Pick(40));
        for (uint8_t& byte : payload)
        {
            // Four of five bytes are below 4 and the rest are arbitrary, so small values are
            // frequent. Odd rounds throw the noise away and change a real message instead.
            byte = uint8_t(mutator.Pick(mutator.Pick(5) ? 4 : 256));
        }
        if (i % 2)
        {
            payload = mutator.Mutate(samples[mutator.Pick(samples.size())]);
        }
        match.hub[3].SendTo(StationId(1), SyncMessage::Channel, payload);
        match.hub.Deliver();
    }
    match.hub.Remove(StationId(3), PeerLink::Cause::Kicked);
    match.hub.Deliver();
    SyncCommand command;
    // Station 3 may have done any harm to itself, but for station 1 the match must not be over.
    EXPECT_NE(match[1].GetSyncCommand(command), Result::Over);
}

TEST(SyncPacer, MovesTheQueuesTowardsTheTarget)
{
    const struct
    {
        int32_t remote, local;
        uint32_t peers;
        float period;
    } cases[] = {
        {1, 1, 1, 0.125f},    // alone, with one in store
        {3, 3, 1, 0.115625f}, // alone, with two too many
        {3, 9, 4, 0.125f},    // just what is wanted
        {6, 9, 4, 0.1125f},   // three too many
        {0, 9, 4, 0.1278125f} // a stall
    };
    for (const auto& [remote, local, peers, period] : cases)
    {
        SyncPacer pacer;
        EXPECT_FLOAT_EQ(pacer.ComputePeriod(0.125f, remote, local, peers), period) << remote << " " << peers;
    }
}

TEST(SyncPacer, KeepsMoreInStoreAfterStalls)
{
    SyncPacer pacer;
    for (int i = 0; i < 40; ++i)
    {
        pacer.ComputePeriod(0.125f, 2, 9, 2);
    }
    EXPECT_EQ(pacer.GetTargetQueue(), 2); // quiet times
    for (int i = 0; i < 200; ++i)
    {
        // Every seventh call finds the queue empty, 29 times in 200, and the others find one. That
        // raises the target from 2 to 12.
        pacer.ComputePeriod(0.125f, i % 7 ? 1 : 0, 9, 2);
    }
    EXPECT_EQ(pacer.GetTargetQueue(), 12);
}
