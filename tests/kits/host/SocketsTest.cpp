/*
 * Exercises the sock functions with real traffic inside this machine: datagrams singly and in
 * batches, two sockets on one port, connections, refusals and the reading of addresses. Binding to
 * port 0 lets the system pick a free port, which GetLocal reads back for the other side to use.
 * Failed calls leave their reason in LastError as a Windows socket number, and the table in
 * SocketErrors shows which errno gives which.
 */
#include "kits/host/Sockets.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <thread>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

// Addresses hold the ip in network byte order, but the port in the machine's own order, as the
// 6112 in the parsing test shows.
static const uint32_t kLoopback = htonl(INADDR_LOOPBACK);

static void WaitFor(sock::Socket socket, short events)
{
    pollfd entry{socket, events, 0};
    // The result is ignored: after a minute the test goes on and the next socket call fails,
    // instead of the run hanging.
    poll(&entry, 1, 60'000); // milliseconds
}

static std::string Hear(sock::Socket socket)
{
    WaitFor(socket, POLLIN);
    char data[64];
    sock::Address from;
    const int size = sock::ReceiveFrom(socket, data, sizeof data, from);
    // A failure becomes text like "error 10040", so callers compare one string for either outcome.
    return size < 0 ? "error " + std::to_string(sock::LastError()) : std::string(data, size);
}

/// One of two games on a machine: takes the port for itself or else shares it.
struct Game
{
    sock::Socket socket = sock::Create(false);
    bool exclusive;

    explicit Game(uint16_t port)
    {
        // Exclusive use is tried first, so the game that starts first gets it. If the port is
        // taken, a new socket is bound with sharing allowed.
        exclusive = sock::Bind(socket, port, false);
        if (!exclusive)
        {
            EXPECT_EQ(sock::LastError(), 10048);
            sock::Close(socket);
            socket = sock::Create(false);
            EXPECT_TRUE(sock::Bind(socket, port, true));
        }
        // With nothing to read, a receive then fails with 10035 instead of waiting.
        sock::SetNonBlocking(socket);
    }
    ~Game() { sock::Close(socket); }
};

TEST(Datagrams, TravelManyAtOnce)
{
    sock::Socket receiver = sock::Create(false), sender = sock::Create(false);
    ASSERT_TRUE(sock::Bind(receiver, 0, false));
    sock::Address address;
    ASSERT_TRUE(sock::GetLocal(receiver, address));
    // Only the port of the local address is of use here; the datagrams go to the loopback.
    address.ip = kLoopback;
    std::vector<sock::Departure> departures;
    for (const std::string_view text : {"one", "much too long", "three", "four"})
    {
        departures.push_back({address, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}});
    }
    EXPECT_EQ(sock::SendMany(sender, departures), 4);
    WaitFor(receiver, POLLIN);
    // Three slots of five bytes for four datagrams: "much too long" does not fit and is marked
    // with size -1 while still using up its slot. "three" fills its slot exactly and has no
    // terminator, so strings are built from the size.
    char buffers[3][5];
    sock::Arrival arrivals[3];
    ASSERT_EQ(sock::ReceiveMany(receiver, buffers, 5, arrivals), 3);
    EXPECT_EQ(std::string(buffers[0], arrivals[0].size), "one");
    EXPECT_EQ(arrivals[1].size, -1);
    EXPECT_EQ(std::string(buffers[2], arrivals[2].size), "three");
    EXPECT_EQ(arrivals[2].from.ip, kLoopback);
    EXPECT_EQ(sock::ReceiveMany(receiver, buffers, 5, arrivals), 1);
    // The receiver was never made non-blocking, yet ReceiveMany returns at once when nothing is
    // left.
    EXPECT_EQ(sock::ReceiveMany(receiver, buffers, 5, arrivals), -1);
    EXPECT_EQ(sock::LastError(), 10035);
    sock::Close(receiver);
    sock::Close(sender);
}

TEST(TwoGamesOnOneMachine, BothHearBroadcastsAndTheFirstKeepsItsOwnTraffic)
{
    Game first(0);
    sock::Address address;
    ASSERT_TRUE(sock::GetLocal(first.socket, address));
    Game second(address.port);
    EXPECT_TRUE(first.exclusive);
    EXPECT_FALSE(second.exclusive);

    sock::Socket sender = sock::Create(false);
    // The system refuses to address broadcasts from a socket without this permission, so it comes
    // before Connect.
    ASSERT_TRUE(sock::SetBroadcast(sender));
    // Keeps the broadcast inside this machine.
    ASSERT_EQ(setsockopt(sender, SOL_SOCKET, SO_BINDTODEVICE, "lo", 3), 0);

    // For datagrams, connecting sends nothing; it only sets the destination that Send uses below.
    ASSERT_EQ(sock::Connect(sender, {0xFFFFFFFF, address.port}), 0) << sock::LastError();
    EXPECT_EQ(sock::Send(sender, "anyone?", 7), 7);
    EXPECT_EQ(Hear(first.socket), "anyone?");
    EXPECT_EQ(Hear(second.socket), "anyone?");

    EXPECT_EQ(sock::SendTo(sender, "you", 3, {kLoopback, address.port}), 3);
    EXPECT_EQ(Hear(first.socket), "you");
    char data[8];
    // The first game has already heard "you", so the datagram was delivered and an empty second
    // socket means that it did not get a copy.
    EXPECT_EQ(sock::ReceiveFrom(second.socket, data, sizeof data, address), -1);
    EXPECT_EQ(sock::LastError(), 10035);
    sock::Close(sender);
}

TEST(Datagrams, AreLostWhenTheyDoNotFit)
{
    Game game(0);
    sock::Address to;
    sock::GetLocal(game.socket, to);
    to.ip = kLoopback;
    const std::string large(200, 'x');
    // Hear reads into 64 bytes, so 200 do not fit. The excess is thrown away with its datagram,
    // and the second Hear gets "next" and not the remaining bytes.
    sock::SendTo(game.socket, large.data(), 200, to);
    sock::SendTo(game.socket, "next", 4, to);
    EXPECT_EQ(Hear(game.socket), "error 10040");
    EXPECT_EQ(Hear(game.socket), "next");
}

TEST(Connections, CarryBytesAndTellTheirEnd)
{
    sock::Socket server = sock::Create(true), client = sock::Create(true);
    sock::Address address, peer;
    ASSERT_TRUE(sock::Bind(server, 0, false) && sock::Listen(server) && sock::SetNonBlocking(server));
    // Without SetNonBlocking above, this would wait for a client that connects only further down.
    EXPECT_EQ(sock::Accept(server, peer), sock::kNone);
    ASSERT_TRUE(sock::GetLocal(server, address));
    address.ip = kLoopback;

    ASSERT_TRUE(sock::SetNonBlocking(client));
    // A connection on a non-blocking socket may be finished at once or still be under way, which
    // is reported as 10035.
    EXPECT_TRUE(sock::Connect(client, address) == 0 || sock::LastError() == 10035);
    WaitFor(server, POLLIN);
    sock::Socket accepted = sock::Accept(server, peer);
    ASSERT_NE(accepted, sock::kNone);
    EXPECT_EQ(peer.ip, kLoopback);

    bool readable, writable, error;
    // The client becomes writable when the connection stands; before that the flags checked below
    // could differ.
    WaitFor(client, POLLOUT);
    EXPECT_EQ(sock::Poll(client, readable, writable, error), 1);
    EXPECT_TRUE(writable && !readable && !error);
    EXPECT_EQ(sock::Send(client, "hello", 5), 5);
    WaitFor(accepted, POLLIN);
    char data[8];
    EXPECT_EQ(sock::Receive(accepted, data, sizeof data), 5);

    sock::Close(client);
    // Close also resets the caller's variable, so the old number cannot be used again by mistake.
    EXPECT_EQ(client, sock::kNone);
    WaitFor(accepted, POLLIN);
    // Zero bytes mean that the other side has closed, as opposed to -1 for an error.
    EXPECT_EQ(sock::Receive(accepted, data, sizeof data), 0);
    sock::Close(accepted);
    sock::Close(server);
}

TEST(Connections, ShowARefusalAsErrorOnly)
{
    sock::Socket closed = sock::Create(true), client = sock::Create(true);
    sock::Address address;
    // Staying bound without listening keeps other programs off the port, so the refusal is
    // certain.
    sock::Bind(closed, 0, false); // a port on which nobody listens
    sock::GetLocal(closed, address);
    address.ip = kLoopback;
    sock::SetNonBlocking(client);
    EXPECT_EQ(sock::Connect(client, address), -1);
    WaitFor(client, POLLOUT);

    bool readable, writable, error;
    EXPECT_EQ(sock::Poll(client, readable, writable, error), 1);
    // poll can mark a refused socket as writable too, but callers are to see the error alone.
    EXPECT_TRUE(error && !writable && !readable);
    EXPECT_EQ(sock::TakePendingError(client), 10061);
    // Taking the error clears it, so a second call finds none.
    EXPECT_EQ(sock::TakePendingError(client), 0);
    sock::Close(client);
    sock::Close(closed);

    EXPECT_EQ(sock::Poll(sock::kNone, readable, writable, error), -1);
    EXPECT_EQ(sock::LastError(), 10038);
}

TEST(SocketErrors, HaveTheirNumbers)
{
    // EPIPE gets the number of a connection reset by the other side, and ENOTTY gets 10022, the
    // number that ParseAddress uses for bad text.
    const std::pair<int, int> cases[] = {{0, 0},         {EAGAIN, 10035},       {EADDRINUSE, 10048},
                                         {EPIPE, 10054}, {ETIMEDOUT, 10060},    {ECONNREFUSED, 10061},
                                         {EBADF, 10038}, {EHOSTUNREACH, 10065}, {ENOTTY, 10022}};
    for (const auto& [error, code] : cases)
    {
        EXPECT_EQ(sock::CodeFromErrno(error), code) << error;
    }
}

TEST(Addresses, AreReadStrictly)
{
    sock::Address address;
    ASSERT_TRUE(sock::ParseAddress("10.0.0.1:6112", address));
    EXPECT_EQ(sock::ToText(address.ip), "10.0.0.1");
    EXPECT_EQ(address.port, 6112);
    EXPECT_TRUE(sock::ParseAddress("1.2.3.4", address));
    // A missing port is set to 0, so the 6112 from before does not linger.
    EXPECT_EQ(address.port, 0);
    // Four numbers are required, each at most 255. A colon has to be followed by a port of digits
    // alone, at most 65535. Host names are left to Resolve.
    for (const char* wrong : {"", "1.2.3", "1.2.3.4:", "1.2.3.4:70000", "1.2.3.4:5x", "host", "1.2.3.256"})
    {
        EXPECT_FALSE(sock::ParseAddress(wrong, address)) << wrong;
        EXPECT_EQ(sock::LastError(), 10022);
    }

    std::vector<sock::Interface> interfaces;
    ASSERT_TRUE(sock::ListInterfaces(interfaces));
    // Bit 4 in the flags marks a loopback interface.
    const bool hasLoopback = std::any_of(interfaces.begin(), interfaces.end(),
                                         [](const sock::Interface& one) { return one.flags & 4; });
    EXPECT_TRUE(hasLoopback);

    std::string name;
    sock::HostInfo info;
    ASSERT_TRUE(sock::GetHostName(name) && sock::Resolve(name, info));
    EXPECT_FALSE(info.addresses.empty());
    ASSERT_TRUE(sock::Resolve("127.0.0.1", info));
    // The list holds this one address, so Resolve replaces what the call before had put into info.
    EXPECT_EQ(info.addresses, std::vector{kLoopback});
}
