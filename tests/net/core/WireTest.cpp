/*
 * Tests addresses as text and then two kinds of Wire: the MemoryNetwork, whose delays and losses
 * run on a fake clock, and the WinTransport, which sends through real sockets on this machine.
 * Tests in memory move the clock by hand and look once for a datagram with Hear. Tests with
 * sockets have to wait in real time, which HearFrom does for them.
 */
#include "net/core/Wire.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include <poll.h>

#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "kits/host/Thread.h"
#include "net/core/WinTransport.h"
#include "tests/net/MemoryNetwork.h"

using namespace Net;

static ByteVector Bytes(const std::string& text)
{
    return {text.begin(), text.end()};
}

// Takes at most one datagram and does not wait. The word "nothing" stands for an empty wire, so no
// test may send that text.
static std::string Hear(Wire& wire, Address* from = nullptr)
{
    Address sender;
    ByteVector datagram;
    if (!wire.Receive(sender, datagram))
    {
        return "nothing";
    }
    if (from)
    {
        *from = sender;
    }
    return {datagram.begin(), datagram.end()};
}

TEST(Addresses, ReadWhatTheyWrite)
{
    Fault::TestLog log;
    const Address address = Address::Parse("WINaddr:192.168.0.7:6112;");
    EXPECT_TRUE(address.IsValid());
    EXPECT_EQ(address.port, 6112);
    EXPECT_EQ(address.ToString(), "WINaddr:192.168.0.7:6112;");

    // The parser is strict: it refuses host names, port 0, leading zeros and surplus semicolons,
    // even where the numbers could be made out.
    for (const char* text : {"", "192.168.0.7:6112;", "WINaddr:", "WINaddr:1.2.3;", "WINaddr:example:6112;",
                             "WINaddr:1.2.3.4:0;", "WINaddr:192.168.000.007:06112;;;", "WINaddr:%s%s%s%s;"})
    {
        EXPECT_FALSE(Address::Parse(text).IsValid()) << text;
    }
}

struct MemoryNetworkTest : testing::Test
{
    Plat::FakeClock clock;
    MemoryNetwork network;
    // Declared after the network so that the wires are destroyed before it.
    std::unique_ptr<Wire> a = network.AddMachine(), b = network.AddMachine(), c = network.AddMachine();

    MemoryNetworkTest() { Plat::Time::SetClock(&clock); }
    // The fake clock dies with the fixture, so it must not stay installed.
    ~MemoryNetworkTest() override { Plat::Time::SetClock(nullptr); }
};

TEST_F(MemoryNetworkTest, DeliversAfterItsDelay)
{
    network.conditions.delay = 30;
    a->Send(b->GetLocalAddress(), Bytes("hello"));
    // One short of the delay of 30: still nothing may arrive.
    clock.Sleep(29);
    EXPECT_EQ(Hear(*b), "nothing");
    clock.Sleep(1);
    Address from;
    EXPECT_EQ(Hear(*b, &from), "hello");
    EXPECT_EQ(from, a->GetLocalAddress());

    // Cuts the link between a and b only. The broadcast then reaches its own sender and c, which
    // gives "all", "nothing", "all" in the order a, b, c.
    network.SetConnected(b->GetLocalAddress(), a->GetLocalAddress(), false);
    a->Send(a->GetBroadcastAddress(), Bytes("all"));
    clock.Sleep(30);
    EXPECT_EQ(Hear(*a) + Hear(*b) + Hear(*c), "allnothingall");
}

TEST_F(MemoryNetworkTest, LosesRepeatsAndReorders)
{
    network.conditions = {.delay = 10, .jitter = 50, .loss = 0.25, .repeats = 0.25};
    std::string sent, heard;
    // Sends 94 different characters in rising order. Afterwards a fall in the order shows
    // reordering, equal neighbours after sorting show repeats, and the number of different ones
    // shows losses.
    for (char letter = ' '; letter < '~'; ++letter)
    {
        a->Send(b->GetLocalAddress(), Bytes({letter}));
        sent += letter;
    }
    // The delay of 10 plus the largest jitter of 50.
    clock.Sleep(60);
    for (std::string one; (one = Hear(*b)) != "nothing";)
    {
        heard += one;
    }
    EXPECT_FALSE(std::is_sorted(heard.begin(), heard.end()));
    std::sort(heard.begin(), heard.end());
    EXPECT_NE(std::adjacent_find(heard.begin(), heard.end()), heard.end());
    heard.erase(std::unique(heard.begin(), heard.end()), heard.end());
    // Of 94 sent, a loss of a quarter leaves about 70; the bounds of 84 and 47 leave room for
    // chance.
    EXPECT_LT(heard.size(), sent.size() * 9 / 10);
    EXPECT_GT(heard.size(), sent.size() / 2);
}

/// Waits for a datagram of that sender; other games on this machine may broadcast meanwhile.
static std::string HearFrom(Wire& wire, const Wire& sender)
{
    // An empty wire costs a poll of one millisecond, so silence ends after about two seconds. A
    // stranger's datagram uses up a try without waiting.
    for (int tries = 0; tries < 2000; ++tries)
    {
        Address from;
        const std::string heard = Hear(wire, &from);
        if (heard == "nothing")
        {
            poll(nullptr, 0, 1);
        }
        else if (from.port == sender.GetLocalAddress().port)
        {
            return heard;
        }
    }
    return "nothing";
}

TEST(WinTransport, CarriesDatagramsBetweenTwoGamesOfOneMachine)
{
    Fault::TestLog log;
    WinTransport first(0), second(0); // whoever is second finds the common port taken
    const Address to = second.GetLocalAddress(), back = first.GetLocalAddress();
    ASSERT_TRUE(to.IsValid());
    EXPECT_NE(to.port, back.port);

    EXPECT_EQ(first.Send(to, Bytes("hello")), Wire::SendResult::Sent);
    EXPECT_EQ(HearFrom(second, first), "hello");

    const std::string large(1701, 'x');
    EXPECT_EQ(second.Send(back, Bytes(large)), Wire::SendResult::Sent);
    EXPECT_EQ(HearFrom(first, second), large);

    // what is larger still is lost and harms nothing
    first.Send(to, Bytes(std::string(Wire::MaxReceivedSize + 1, 'y')));
    // Sent after the oversized datagram. HearFrom returns the first one that comes from this
    // sender, so hearing "after" shows that the large one was dropped whole and not handed over
    // cut short.
    first.Send(to, Bytes("after"));
    EXPECT_EQ(HearFrom(second, first), "after");
    EXPECT_TRUE(log.Contains("recvfrom s[0] failed with 10040"));
}

TEST(WinTransport, BroadcastsComeFromTheAddressThatAnswers)
{
    Fault::TestLog log;
    WinTransport first(0), second(0); // whoever is second finds the common port taken
    // A machine without a usable network cannot send this, which says nothing about the transport,
    // so the test is skipped.
    if (second.Send(second.GetBroadcastAddress(), Bytes("a game")) != Wire::SendResult::Sent)
    {
        GTEST_SKIP() << "no network to broadcast on";
    }
    // HearFrom compares the port of the datagram with that of GetLocalAddress, so a broadcast sent
    // from some other socket would not be found.
    EXPECT_EQ(HearFrom(first, second), "a game");
}

TEST(WinTransport, TakesTheWantedPortOrAnother)
{
    Fault::TestLog log;
    sock::Socket other = sock::Create(false);
    // Port 0 lets the system choose a free port, which this socket then occupies while the
    // transport asks for the same one.
    ASSERT_TRUE(sock::Bind(other, 0, false));
    sock::Address taken;
    sock::GetLocal(other, taken);
    {
        WinTransport wire(taken.port);
        EXPECT_NE(wire.GetLocalAddress().port, 0);
        EXPECT_NE(wire.GetLocalAddress().port, taken.port);
    }
    sock::Close(other);
    // With the other socket closed the port is free again, and the transport must get exactly the
    // one it wants.
    EXPECT_EQ(WinTransport(taken.port).GetLocalAddress().port, taken.port);
}
