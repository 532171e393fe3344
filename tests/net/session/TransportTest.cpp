/*
 * Drives two transports, a and b, and a bare wire called stranger over an in-memory network under
 * a fake clock. The tests open listeners on channels, queue messages, then flush them or run
 * update steps, and look at the bytes on the wire, at what was heard or at the channel state.
 * Messages addressed to no channel land in one Ear that serves both transports. Separate tests
 * cover the splitting and joining of long messages and a wire that is briefly busy.
 */
#include "net/session/Transport.h"

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "tests/net/MemoryNetwork.h"

using namespace Net;
using State = Transport::ConnectionListener::State;

struct Line : Transport::ConnectionListener
{
    Transport& transport;
    std::vector<ByteVector> heard;

    explicit Line(Transport& owner) : transport(owner) {}
    // Ties the channel to the lifetime of the Line: leaving a scope or resetting a pointer closes
    // it. The transport must outlive its Lines.
    ~Line() override { transport.Close(*this); }
    void OnPacket(std::span<const uint8_t> message) override
    {
        heard.emplace_back(message.begin(), message.end());
    }
};

struct Ear : Transport::UnroutedListener
{
    std::vector<ByteVector> heard;
    Transport::ChannelId lastRemoteId = 0;
    void OnUnroutedPacket(const Address&, Transport::ChannelId remoteId,
                          std::span<const uint8_t> message) override
    {
        heard.emplace_back(message.begin(), message.end());
        lastRemoteId = remoteId;
    }
};

/// A message as sessions send them: of any length, with the type of game data.
static ByteVector Message(size_t size, uint8_t fill = 0)
{
    ByteVector message(size, fill);
    // Written without a check, so size must be at least 1.
    message[0] = 9;
    return message;
}

struct TransportTest : testing::Test
{
    // The order of these members matters: the network must exist before AddMachine supplies the
    // wires, and it is destroyed after their owners.
    Plat::FakeClock clock;
    MemoryNetwork network;
    std::unique_ptr<Wire> stranger = network.AddMachine();
    Transport a{network.AddMachine()}, b{network.AddMachine()};
    Ear ear;

    TransportTest()
    {
        Plat::Time::SetClock(&clock);
        a.AddUnroutedListener(ear);
        b.AddUnroutedListener(ear);
    }
    ~TransportTest() override { Plat::Time::SetClock(nullptr); }

    /// Opens the line at both ends.
    void Connect(Line& fromA, Line& fromB)
    {
        ASSERT_TRUE(a.Open(fromA, b.GetLocalAddress()));
        ASSERT_TRUE(b.Open(fromB, a.GetLocalAddress()));
        a.AcceptChannel(fromA, fromB.GetId());
        b.AcceptChannel(fromB, fromA.GetId());
    }

    // Moves time in steps of 20 ms, rounding up, and updates a before b. Without network delay,
    // what a has queued reaches b within one step, while an answer from b needs the next one.
    void Run(int milliseconds)
    {
        for (; milliseconds > 0; milliseconds -= 20)
        {
            clock.Sleep(20);
            a.Update();
            b.Update();
        }
    }

    /// The datagrams that reach the stranger.
    std::vector<ByteVector> HearAsStranger()
    {
        std::vector<ByteVector> datagrams;
        Address from;
        for (ByteVector datagram; stranger->Receive(from, datagram);)
        {
            datagrams.push_back(datagram);
        }
        return datagrams;
    }

    void SendAsStranger(const ByteVector& datagram) { stranger->Send(a.GetLocalAddress(), datagram); }
};

TEST_F(TransportTest, PacksMessagesOfOneChannelIntoOneDatagram)
{
    Line line(a);
    a.Open(line, stranger->GetLocalAddress());
    a.AcceptChannel(line, 77);
    a.SendTo(line, ByteVector{9, 1});
    a.SendTo(line, ByteVector{9, 2, 3});
    a.Flush();
    // After the magic come version 8, a 0 for a datagram with messages, the sender's channel 1 and
    // the receiver's channel 77. Each message follows its length in two bytes, low byte first.
    EXPECT_EQ(HearAsStranger(),
              (std::vector<ByteVector>{{'Z', 'u', 'n', 'T', 8, 0, 1, 77, 2, 0, 9, 1, 3, 0, 9, 2, 3}}));

    // A datagram of 1400 bytes without the magic takes 33 more with their length, but not 34.
    a.SendTo(line, Message(1394));
    // The first datagram holds 8 + 2 + 1394 = 1404 bytes. The 34 would make it 1440 and goes into
    // a second one, yet the later 33 still fills the first up to 1439.
    a.SendTo(line, Message(34));
    a.SendTo(line, Message(33));
    a.Flush();
    const std::vector<ByteVector> datagrams = HearAsStranger();
    ASSERT_EQ(datagrams.size(), 2u);
    EXPECT_EQ(datagrams[0].size(), 1404u + 35);
}

TEST_F(TransportTest, CarriesMessagesOfAnyLength)
{
    Line fromA(a), fromB(b);
    Connect(fromA, fromB);
    // The last size is the greatest possible: a one-byte fragment count allows 255 pieces of 1429
    // bytes, 364,395 in all. One byte more would need a 256th piece.
    for (const size_t size : {size_t(1436), size_t(1437), size_t(100'000), size_t(255 * 1429)})
    {
        fromB.heard.clear();
        a.SendTo(fromA, Message(size, 7));
        Run(20);
        ASSERT_EQ(fromB.heard.size(), 1u) << size;
        EXPECT_EQ(fromB.heard[0], Message(size, 7));
    }
    Fault::TestLog log;
    a.SendTo(fromA, Message(255 * 1429 + 1));
    EXPECT_TRUE(log.Contains("Too Many Fragments"));
}

TEST(Fragments, AreAboutEquallyLong)
{
    const auto lengths = [](size_t size) {
        std::vector<size_t> result;
        for (const auto piece : SplitEqually(ByteVector(size), 1429))
        {
            result.push_back(piece.size());
        }
        return result;
    };
    // The size divided by 1429, rounded up, gives the number of pieces, and the last one takes
    // what an even division leaves. For 4286 that is 3 pieces: 1428, 1428 and 4286 - 2 * 1428 =
    // 1430, so 1429 sets the count and does not cap the last piece.
    EXPECT_EQ(lengths(1429), (std::vector<size_t>{1429}));
    EXPECT_EQ(lengths(1437), (std::vector<size_t>{718, 719}));
    EXPECT_EQ(lengths(4286), (std::vector<size_t>{1428, 1428, 1430}));
}

TEST(Fragments, MakeAMessageOnlyInOrder)
{
    using Result = FragmentAssembler::Result;
    FragmentAssembler assembler;
    // Each fragment carries its index as its only byte and arrives with stamp 100 + index, so the
    // result shows which pieces were joined and that the first one's stamp is kept.
    const auto add = [&](uint32_t group, uint8_t index, uint8_t count) {
        ByteVector packet;
        SessionMessage::Write(SessionMessage::FragmentMessage{group, index, count, {index}}, packet);
        return assembler.Add(packet, 100 + index);
    };
    // A group needs at least two fragments, and an index must lie below the count.
    EXPECT_EQ(add(1, 0, 1), Result::Corrupt);
    EXPECT_EQ(add(1, 3, 3), Result::Corrupt);

    EXPECT_EQ(add(1, 0, 3), Result::Incomplete);
    // Piece 2 comes where 1 was due, and the group is given up: 1 and 2 arriving in the right
    // order afterwards no longer complete it.
    EXPECT_EQ(add(1, 2, 3), Result::Incomplete);
    EXPECT_EQ(add(1, 1, 3), Result::Incomplete);
    EXPECT_EQ(add(1, 2, 3), Result::Incomplete);

    EXPECT_EQ(add(2, 0, 3), Result::Incomplete);
    EXPECT_EQ(add(3, 0, 2), Result::Incomplete); // the second one gives way
    EXPECT_EQ(add(3, 1, 2), Result::Complete);
    EXPECT_EQ(assembler.GetMessage(), (ByteVector{0, 1}));
    EXPECT_EQ(assembler.GetStamp(), 100u);
}

TEST_F(TransportTest, OpensAChannelWithItsFirstMessage)
{
    Line fromA(a), fromB(b);
    a.Open(fromA, b.GetLocalAddress());
    // b has no channel yet, so the message reaches the Ear along with the number of a's channel,
    // which b needs to answer. That answer alone then opens the channel at a, without a call to
    // AcceptChannel there.
    a.SendTo(fromA, Message(5));
    Run(20);
    EXPECT_EQ(ear.heard.size(), 1u);
    EXPECT_EQ(ear.lastRemoteId, fromA.GetId());

    b.Open(fromB, a.GetLocalAddress());
    b.AcceptChannel(fromB, ear.lastRemoteId);
    b.SendTo(fromB, Message(6));
    Run(40);
    EXPECT_EQ(fromA.GetState(), State::Open);
    EXPECT_EQ(fromA.heard.size(), 1u);
}

TEST_F(TransportTest, FollowsAMachineThatAnswersFromAnotherPort)
{
    Line line(a);
    a.Open(line, Address(sock::Address{stranger->GetLocalAddress().ip, 9999}));
    // Comes from channel 55 to channel 1, the first number a hands out. While a line is opening,
    // the number is enough, and the line takes the sender's address in place of port 9999.
    SendAsStranger({'Z', 'u', 'n', 'T', 8, 0, 55, 1, 1, 0, 9});
    a.Update();
    EXPECT_EQ(line.GetState(), State::Open);
    EXPECT_EQ(line.GetAddress(), stranger->GetLocalAddress());
}

TEST_F(TransportTest, ListensToNobodyElseOnAnOpenChannel)
{
    Line fromA(a), fromB(b);
    Connect(fromA, fromB);
    // The channel numbers are right but the address is not b's, so none of these three datagrams
    // may reach the listener or change the state.
    SendAsStranger({'Z', 'u', 'n', 'T', 8, 0, fromB.GetId(), fromA.GetId(), 1, 0, 9});
    SendAsStranger({'Z', 'u', 'n', 'T', 8, 2, fromB.GetId(), fromA.GetId()});
    SendAsStranger({'Z', 'u', 'n', 'T', 8, 1, 0, 0});
    Run(20);
    EXPECT_TRUE(fromA.heard.empty());
    EXPECT_EQ(fromA.GetState(), State::Open);
    // The stranger is told that it has no channel here.
    EXPECT_EQ(HearAsStranger().at(0), (ByteVector{'Z', 'u', 'n', 'T', 8, 6, fromA.GetId(), fromB.GetId()}));
}

TEST_F(TransportTest, TellsTheOtherEndOfAClosedChannel)
{
    Line fromB(b);
    {
        Line fromA(a);
        Connect(fromA, fromB);
    }
    Run(40);
    EXPECT_EQ(fromB.GetState(), State::ClosedByRemote);
}

TEST_F(TransportTest, NoticesSilence)
{
    Line fromA(a), fromB(b);
    Connect(fromA, fromB);
    Run(60'000); // pings keep quiet lines alive
    EXPECT_EQ(fromA.GetState(), State::Open);

    network.SetConnected(a.GetLocalAddress(), b.GetLocalAddress(), false);
    // The limit lies between the two checks: 6 seconds of silence are tolerated, 18 in all are
    // not.
    Run(6'000);
    EXPECT_EQ(fromA.GetState(), State::Open);
    Run(12'000);
    EXPECT_EQ(fromA.GetState(), State::TimedOut);
}

/// It is there and talks, but its game has started anew.
TEST_F(TransportTest, GivesUpOnAMachineThatKnowsNothingOfTheChannel)
{
    Line line(a);
    a.Open(line, stranger->GetLocalAddress());
    for (int second = 0; second < 12; ++second)
    {
        // Checked before each second runs, so the line is still opening after 11 seconds and has
        // given up after 12. The stranger's datagrams name channel 0 and do not count as an
        // answer.
        EXPECT_EQ(line.GetState(), State::Opening);
        SendAsStranger({'Z', 'u', 'n', 'T', 8, 0, 0, 0, 1, 0, 1});
        Run(1000);
    }
    EXPECT_EQ(line.GetState(), State::TimedOut);
}

TEST_F(TransportTest, MeasuresTheWayAndNotTheWait)
{
    network.conditions.delay = 60;
    Line fromA(a), fromB(b);
    Connect(fromA, fromB);
    for (int second = 0; second < 120; ++second)
    {
        // What is sent at 1000 ms arrives at 1060, is fetched by PollReceive at 1500 and handled
        // by Update at 2000. Only the 500 ms up to the fetch may count each way, which makes 1000;
        // counting up to Update would make 2000.
        clock.Sleep(500);
        a.PollReceive();
        b.PollReceive();
        clock.Sleep(500); // what has arrived lies there for half a second
        a.Update();
        b.Update();
    }
    EXPECT_NEAR(fromA.GetPing(), 1000, 30); // sent at whole seconds, received at half ones
    EXPECT_NEAR(fromB.GetPing(), 1000, 30);
}

TEST_F(TransportTest, HandsOutEveryNumberOnce)
{
    std::vector<std::unique_ptr<Line>> lines;
    for (int i = 0; i < 255; ++i)
    {
        lines.push_back(std::make_unique<Line>(a));
        ASSERT_TRUE(a.Open(*lines.back(), b.GetLocalAddress()));
        EXPECT_EQ(lines.back()->GetId(), i + 1);
    }
    Fault::TestLog log;
    Line oneMore(a);
    EXPECT_FALSE(a.Open(oneMore, b.GetLocalAddress()));
    EXPECT_TRUE(log.Contains("out of address space"));
    // Index 41 holds number 42, which is free again once its Line is destroyed. The listener that
    // was turned away can then open with it.
    lines[41].reset();
    EXPECT_TRUE(a.Open(oneMore, b.GetLocalAddress()));
    EXPECT_EQ(oneMore.GetId(), 42);
}

TEST_F(TransportTest, LeavesForeignDatagramsToTheirHandler)
{
    struct Handler : Transport::EventHandler
    {
        ByteVector heard;
        bool HandleRawDatagram(const Address&, std::span<const uint8_t> datagram) override
        {
            heard.assign(datagram.begin(), datagram.end());
            return true;
        }
        void Housekeeping() override {}
    };
    auto owned = std::make_unique<Handler>();
    const Handler& handler = *owned;
    a.SetEventHandler(std::move(owned));
    SendAsStranger({'Q', 'N', 'A'});
    SendAsStranger({'Z', 'u', 'n', 'T', 7, 0, 0, 0, 1, 0, 9});            // another version
    SendAsStranger({'Z', 'u', 'n', 'T', 8, 0, 0, 0, 1, 0, 9, 200, 0, 9}); // the second message is cut
    a.Update();
    // Each call overwrites heard, so finding the foreign bytes here also shows that neither later
    // datagram went to the handler. Version 7 is dropped whole, while the cut datagram still
    // delivers the message before the bad length.
    EXPECT_EQ(handler.heard, (ByteVector{'Q', 'N', 'A'}));
    EXPECT_EQ(ear.heard, std::vector<ByteVector>{{9}});
}

TEST_F(TransportTest, KeepsTheOrderWhileTheWireIsBusy)
{
    struct BusyWire : Wire
    {
        std::vector<ByteVector>& sent;
        int room = 1;

        explicit BusyWire(std::vector<ByteVector>& target) : sent(target) {}
        Address GetLocalAddress() const override { return sock::Address{1, 1}; }
        Address GetBroadcastAddress() const override { return sock::Address{2, 1}; }
        SendResult Send(const Address&, std::span<const uint8_t> datagram) override
        {
            if (room == 0)
            {
                return SendResult::Busy;
            }
            --room;
            // Skips 8 header bytes and 2 length bytes to leave the payload, so a datagram must
            // have at least 10 bytes.
            sent.emplace_back(datagram.begin() + 10, datagram.end());
            return SendResult::Sent;
        }
        bool Receive(Address&, ByteVector&) override { return false; }
    };
    std::vector<ByteVector> sent;
    auto wire = std::make_unique<BusyWire>(sent);
    BusyWire& busy = *wire;
    Transport transport(std::move(wire));
    for (uint8_t i = 1; i <= 3; ++i)
    {
        transport.SendToAddress(sock::Address{3, 1}, ByteVector{i});
    }
    transport.Flush();
    EXPECT_EQ(sent, (std::vector<ByteVector>{{1}}));
    busy.room = 5;
    // 2 and 3 still wait from the first flush, so 4 must queue behind them although there is now
    // room for all.
    transport.SendToAddress(sock::Address{3, 1}, ByteVector{4});
    transport.Flush();
    EXPECT_EQ(sent, (std::vector<ByteVector>{{1}, {2}, {3}, {4}}));
}
