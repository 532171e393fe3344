/*
 * Sends forged, altered, repeated and unfinished datagrams into a running session of three and
 * checks that it carries on. The constructor starts the party before it notes the heap in use, so
 * the session's own needs don't count against the limits. Datagrams are only taken in while
 * party.Run moves the shared clock. All tests but the one about refused joiners end in
 * ExpectAllIsWell, which compares the heap with that first figure and has two members speak to the
 * third.
 */
#include <gtest/gtest.h>

#include <malloc.h>

#include "LanParty.h"
#include "kits/fault/TestLog.h"
#include "tests/support/Mutator.h"

using namespace Net;

/// Bytes; 0 under the sanitizers.
static size_t GetMemoryInUse()
{
    return mallinfo2().uordblks;
}

/// Three members talk while a stranger sends all kinds of nonsense.
struct HostilityTest : testing::Test
{
    Fault::TestLog log;
    LanParty party{3};
    std::unique_ptr<Wire> stranger = party.network.AddMachine();
    Mutator mutator;

    size_t memoryBefore;

    HostilityTest()
    {
        party.Start();
        log.Clear();
        memoryBefore = GetMemoryInUse();
    }

    void Attack(const ByteVector& datagram) { stranger->Send(party.GetAddress(mutator.Pick(3)), datagram); }

    void ExpectAllIsWell()
    {
        log.Clear();
        EXPECT_LT(GetMemoryInUse(), memoryBefore + 3'000'000);
        party.Run(12'000);
        for (int i = 0; i < 3; ++i)
        {
            // Heard joins everything still in events, so an older message would spoil the exact
            // comparison below.
            party.At(i).events.clear();
        }
        party.Say(0, "still");
        party.Say(2, "here");
        party.Run(1000);
        EXPECT_EQ(party.At(1).Heard(1), "still");
        EXPECT_EQ(party.At(1).Heard(party[2].GetLocalPeerID()), "here");
    }
};

TEST_F(HostilityTest, MutatedCopiesOfRealTraffic)
{
    std::vector<ByteVector> overheard;
    for (int i = 0; i < 3; ++i)
    {
        party.At(i).wire.tamper = [&](ByteVector& datagram) { overheard.push_back(datagram); };
    }
    ASSERT_TRUE(party[1].SendData(SendMode::Reliable, 0, 1, ByteVector(5000)));
    party.Say(0, "a few words of every kind", 0, SendMode::Reliable);
    party[2].Disconnect({1, "gone"});
    party.Run(100);
    party.Join(2);
    party.Run(5000);
    for (int i = 0; i < 3; ++i)
    {
        // The taps refer to the local vector, which dies before the party does, and would go on
        // collecting during the rounds.
        party.At(i).wire.tamper = nullptr;
    }
    // Repeated join requests of machine 2 carry {3}, so the host turns them down. Set any earlier,
    // this would have kept out machine 2 itself.
    party.At(0).banned = {3}; // what the stranger will join with

    for (int round = 0; round < Mutator::Rounds(20'000); ++round)
    {
        const ByteVector& datagram = overheard[mutator.Pick(overheard.size())];
        Attack(round % 4 ? mutator.Mutate(datagram, 4) : datagram);
        if (round % 50 == 0)
        {
            party.Run(10);
        }
    }
    ExpectAllIsWell();
}

TEST_F(HostilityTest, MutatedMessagesInGoodDatagrams)
{
    for (int round = 0; round < Mutator::Rounds(20'000); ++round)
    {
        ByteVector datagram = {'Z', 'u', 'n', 'T', 8, 0, uint8_t(mutator.Pick(5)), uint8_t(mutator.Pick(5))};
        const size_t size = mutator.Pick(100);
        datagram.push_back(uint8_t(size));
        datagram.push_back(0);
        // Types 0 to 17 are the known 1 to 16 and a neighbour on either side. With size 0 the type
        // is still written, so one byte lies beyond the stated length.
        datagram.push_back(uint8_t(mutator.Pick(18)));
        while (datagram.size() < 10 + size)
        {
            datagram.push_back(mutator.Pick(2) ? 0 : uint8_t(mutator.Pick(256)));
        }
        Attack(datagram);
        if (round % 50 == 0)
        {
            party.Run(10);
        }
    }
    ExpectAllIsWell();
}

TEST_F(HostilityTest, UnfinishedMessagesOfMany)
{
    std::vector<std::unique_ptr<Wire>> crowd;
    for (int i = 0; i < 200; ++i)
    {
        crowd.push_back(party.network.AddMachine());
    }
    // Each sends the first 200 parts of 255, as long as they can be.
    for (int index = 0; index < 200; ++index)
    {
        const auto part = uint8_t(index);
        // 0xD9, 7 is 2009, the length of the message: 9 bytes of fields (type 16, a four-byte
        // number, part, count, a two-byte length) and 2000 of content, which is the 0xD0, 7.
        ByteVector datagram = {'Z', 'u', 'n', 'T', 8, 0, 0, 0, 0xD9, 7, 16, 1, 0, 0, 0, part, 255, 0xD0, 7};
        datagram.resize(datagram.size() + 2000);
        for (const auto& machine : crowd)
        {
            machine->Send(party.GetAddress(0), datagram);
        }
        party.Run(20);
    }
    // 200 machines times 200 parts times 2000 bytes make 80 million, so keeping everything would
    // exceed this.
    EXPECT_LT(GetMemoryInUse(), memoryBefore + 40'000'000);
    party.Run(13'000);
    ExpectAllIsWell();
}

/// Who knows the session from its broadcasts can name any member, but isn't taken for one.
TEST_F(HostilityTest, SomebodyElsesName)
{
    // 28 is the 16 bytes of the peer header plus the 12 of the route check.
    ByteVector packet = {'Z', 'u', 'n', 'T', 8, 0, 99, 0, 28, 0};
    PeerHeader().Write(packet);
    SessionMessage::Write(SessionMessage::RouteCheckMessage{LanParty::SessionId, 1, 0}, packet);
    Address from;
    ByteVector answer;
    while (stranger->Receive(from, answer)) // broadcasts
    {
    }
    stranger->Send(party.GetAddress(1), packet);
    party.Run(100);
    EXPECT_FALSE(stranger->Receive(from, answer));
    ExpectAllIsWell();
}

TEST_F(HostilityTest, RouteChecksForTheHostOrAnotherSession)
{
    // Machine 2, the sender, has id 3. The first check names the host in the right session, the
    // second names the sender in a wrong one, so each is false in one point.
    for (const auto& check : {SessionMessage::RouteCheckMessage{LanParty::SessionId, 1, 0},
                              SessionMessage::RouteCheckMessage{LanParty::SessionId + 1, 3, 0}})
    {
        log.Clear();
        ByteVector packet = {'Z', 'u', 'n', 'T', 8, 0, 99, 0, 28, 0};
        PeerHeader().Write(packet);
        SessionMessage::Write(check, packet);
        party.At(2).wire.Send(party.GetAddress(1), packet);
        party.Run(100);
        EXPECT_TRUE(log.Contains("ignoring RouteCheck"));
        EXPECT_FALSE(log.Contains("Got routecheck for existing Peer"));
    }
    ExpectAllIsWell();
}

TEST_F(HostilityTest, RefusedJoinersCannotAimTheHostAtOthers)
{
    const std::unique_ptr<Wire> victim = party.network.AddMachine();
    std::string addresses;
    for (int i = 0; i < 16; ++i)
    {
        addresses += victim->GetLocalAddress().ToString();
    }
    ByteVector message;
    PeerHeader().Write(message);
    // The custom data are what the host has banned, so each request is refused, while its address
    // list names the victim 16 times.
    SessionMessage::Write(
        SessionMessage::RequestJoinMessage{addresses, party.At(0).banned, LanParty::SessionId}, message);
    ByteVector packet = {
        'Z', 'u', 'n', 'T', 8, 0, 99, 0, uint8_t(message.size()), uint8_t(message.size() >> 8)};
    packet.insert(packet.end(), message.begin(), message.end());
    for (int i = 0; i < 20; ++i)
    {
        stranger->Send(party.GetAddress(0), packet);
        party.Run(100);
    }
    party.Run(12'000);
    EXPECT_TRUE(log.Contains("Session denying join"));
    Address from;
    ByteVector datagram;
    EXPECT_FALSE(victim->Receive(from, datagram));
}

/// A member may play along and never acknowledge anything: what he is sent again and again stays within
/// limits, and the others don't notice.
TEST_F(HostilityTest, MemberWhoAcknowledgesNothing)
{
    party.At(2).wire.tamper = [](ByteVector& datagram) {
        // A two-byte length stands before each message, so a message of 28 bytes at 10 leads to
        // the next at 10 + 2 + 28 = 40. The condition keeps a whole 16-byte header inside the
        // datagram.
        for (size_t at = 10; at + 16 <= datagram.size();
             at += 2 + datagram[at - 2] + datagram[at - 1] * size_t(256))
        {
            if (datagram[at] == 13) // a peer header
            {
                // Type, flags and sequence stay as they are; the three fields behind them, bytes 6
                // to 15, become zero.
                std::fill_n(datagram.begin() + ptrdiff_t(at) + 6, 10, uint8_t(0));
            }
        }
    };
    const int before = party.network.GetSentCount();
    constexpr int Seconds = 100;
    ByteVector message(1200);
    for (int i = 0; i < Seconds * 10; ++i)
    {
        std::generate(message.begin(), message.end(), std::ref(random));
        party[0].SendData(SendMode::ReliableSequenced, 0, 7, message);
        party.Run(100);
        // Each of the two listeners gets 1000 messages of 1200 bytes. Kept, they would use up 2.4
        // of the 3 million bytes that ExpectAllIsWell allows.
        party.At(1).events.clear();
        party.At(2).events.clear();
    }
    EXPECT_LT(party.network.GetSentCount() - before, Seconds * 600);
    party.At(2).wire.tamper = nullptr;
    party.Run(5000);
    ExpectAllIsWell();
}
