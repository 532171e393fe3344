#include "net/online/nat/NatTraversal.h"

#include <set>

#include "kits/fault/TestLog.h"
#include "kits/host/Options.h"
#include "tests/tools/service/ServiceTest.h"

namespace
{

using Net::Address;

enum class Router
{
    Open,      // lets everybody in
    Filtering, // only those to whom something went out
    Strict     // likewise, and takes a new port for each of them
};

/// A machine behind a router. Its outside is the loopback, where the service is; its private address is
/// the same as that of all others.
class RoutedWire : public Net::Wire
{
public:
    explicit RoutedWire(Router router) : mRouter(router)
    {
        sock::Address local;
        sock::ParseAddress("192.168.0.7:6112", local);
        mLocal = local;
    }

    ~RoutedWire() override
    {
        for (auto& [destination, port] : mPorts)
        {
            sock::Close(port.socket);
        }
    }

    Address GetLocalAddress() const override { return mLocal; }
    Address GetBroadcastAddress() const override { return sock::Address{0xFFFFFFFF, 6112}; }

    SendResult Send(const Address& to, std::span<const uint8_t> datagram) override
    {
        if (isBusy)
        {
            return SendResult::Busy;
        }
        sent.push_back({to, {datagram.begin(), datagram.end()}});
        if (to == mLocal)
        {
            mToItself.push_back(sent.back().datagram);
        }
        if (sock::ToText(to.ip) != "127.0.0.1")
        {
            return SendResult::Sent;
        }
        Port& port = mPorts[mRouter == Router::Strict ? to : Address()];
        Expire(port);
        if (port.socket == sock::kNone)
        {
            port.socket = sock::Create(false);
            EXPECT_TRUE(sock::Bind(port.socket, 0, false) && sock::SetNonBlocking(port.socket));
        }
        port.admitted.insert(to);
        port.lastUsed = Plat::Time::GetTimeMilliseconds();
        sock::SendTo(port.socket, datagram.data(), int(datagram.size()), sock::Address(to));
        return SendResult::Sent;
    }

    bool Receive(Address& from, ByteVector& datagram) override
    {
        if (!mToItself.empty())
        {
            from = mLocal;
            datagram = mToItself.back();
            mToItself.pop_back();
            return true;
        }
        for (auto& [destination, port] : mPorts)
        {
            Expire(port);
            uint8_t bytes[MaxReceivedSize];
            sock::Address sender;
            for (int size; (size = sock::ReceiveFrom(port.socket, bytes, sizeof bytes, sender)) >= 0;)
            {
                if (mRouter != Router::Open && !port.admitted.contains(sender))
                {
                    continue;
                }
                from = sender;
                datagram.assign(bytes, bytes + size);
                return true;
            }
        }
        return false;
    }

    bool isBusy = false;
    std::vector<Outgoing> sent;

private:
    struct Port
    {
        sock::Socket socket = sock::kNone;
        std::set<Address> admitted;
        uint32_t lastUsed = 0;
    };

    static void Expire(Port& port)
    {
        if (port.socket != sock::kNone && Plat::Time::GetTimeMilliseconds() - port.lastUsed > 30'000)
        {
            sock::Close(port.socket);
            port = {};
        }
    }

    Router mRouter;
    Address mLocal;
    std::map<Address, Port> mPorts;
    std::vector<ByteVector> mToItself;
};

/// A game with its transport, and as much of a session as probes need.
struct Machine final : Net::NatSession, Net::Transport::UnroutedListener
{
    explicit Machine(Router router)
        : wire(new RoutedWire(router)), transport(std::unique_ptr<Net::Wire>(wire))
    {
        Net::NatTraversal::Install(transport, []() -> NatSession* { return current; });
        transport.AddUnroutedListener(*this);
    }

    bool IsLoggedIn() const override { return program != nullptr; }
    void CreateNATTraversalClient(std::unique_ptr<NATTransportAdapter> made) override
    {
        adapter = std::move(made);
        client = std::make_unique<NATTraversalClient>();
        client->Bind(program->backEnd.GetStation());
        Manager().RegisterTransportAdapter(adapter.get());
    }
    NATTraversalClient* GetNATTraversalClient() const override { return client.get(); }
    NATTransportAdapter* GetTransportAdapter() const override { return adapter.get(); }
    std::string GetPublicURL() const override { return publicUrl; }

    void OnUnroutedPacket(const Address& from, uint8_t, std::span<const uint8_t>) override
    {
        heardFrom.push_back(from);
    }

    ConnectivityManager& Manager() const { return *client->GetConnectivityManager(); }

    void Update()
    {
        current = this;
        transport.Update();
    }

    static inline Machine* current = nullptr;

    RoutedWire* wire;
    Net::Transport transport;
    std::unique_ptr<Program> program;
    std::unique_ptr<NATTransportAdapter> adapter;
    std::unique_ptr<NATTraversalClient> client;
    std::string publicUrl;
    std::vector<StationURL> urls;
    std::vector<Address> heardFrom;
};

class NatTraversalTest : public ServiceTest
{
protected:
    NatTraversalTest() { Plat::Options::Set("transportlog", "on"); }
    ~NatTraversalTest() override
    {
        games.clear();
        Plat::Options::Remove("transportlog");
    }

    void Run(int milliseconds)
    {
        for (int passed = 0; passed < milliseconds; passed += 50)
        {
            clock.Sleep(50);
            service->Run(0);
            for (const auto& game : games)
            {
                game->Update();
            }
        }
    }

    /// Logged in, and known to the service by its public and its private address.
    Machine& Start(Router router)
    {
        Machine& game = *games.emplace_back(std::make_unique<Machine>(router));
        Run(50);
        EXPECT_FALSE(game.client);
        game.program = Player(Fault::ToWide("player" + std::to_string(games.size())));
        Run(50);

        ProtocolCallContext call;
        game.Manager().FetchPublicURL(&call);
        Run(300);
        game.urls = {{}, StationURL(Fault::ToWide(game.wire->GetLocalAddress().ToStationURL()))};
        EXPECT_TRUE(game.Manager().GetPublicURL(game.urls[0]));
        game.publicUrl = Fault::ToNarrow(game.urls[0].GetText().GetText());
        game.urls[1].SetPrincipalId(game.program->id);
        Do(&MatchMakingClient::RegisterLocalURLs, game.program->lobby, 0, game.urls);
        return game;
    }

    URLProbe Probe(Machine& from, const std::vector<StationURL>& urls)
    {
        ProtocolCallContext call;
        URLProbeList list(urls);
        from.Manager().ProbeStations(&call, list, 5000);
        Run(5100);
        EXPECT_EQ(call.GetState(), call.CallSuccess);
        return list.probes.at(0);
    }

    Fault::TestLog log;
    std::vector<std::unique_ptr<Machine>> games;
};

TEST_F(NatTraversalTest, GamesBehindRoutersFindEachOther)
{
    const struct
    {
        Router guest, host;
        bool meet;
    } cases[] = {{Router::Filtering, Router::Filtering, true},
                 {Router::Open, Router::Filtering, true},
                 {Router::Strict, Router::Open, true},
                 {Router::Strict, Router::Filtering, false}};
    for (const auto& one : cases)
    {
        SCOPED_TRACE(&one - cases);
        Machine& guest = Start(one.guest);
        Machine& host = Start(one.host);
        Run(100'000); // longer than a router remembers a silent port

        const URLProbe probe = Probe(guest, {host.urls[1], host.urls[0]});
        ASSERT_EQ(probe.roundTrip >= 0, one.meet);
        if (!one.meet)
        {
            continue;
        }

        // The game's own datagrams take the way that the probes have opened, in both directions.
        const ByteVector message = {9};
        guest.transport.SendToAddress(Net::GetStationAddress(probe.url), message);
        Run(100);
        ASSERT_EQ(host.heardFrom.size(), 1u);
        host.transport.SendToAddress(host.heardFrom[0], message);
        Run(100);
        EXPECT_EQ(guest.heardFrom, std::vector{Net::GetStationAddress(host.urls[0])});
    }
    for (const char* line : {"(server probe)", "(direct)", "(strict)", "QuazalLog - [udp:/address=127.0.0.1"})
    {
        EXPECT_TRUE(log.Contains(line)) << line;
    }
}

TEST_F(NatTraversalTest, NobodyIsMadeToProbeAStranger)
{
    Machine& liar = Start(Router::Open);
    Machine& other = Start(Router::Open);
    Do(&MatchMakingClient::RegisterLocalURLs, liar.program->lobby, 0,
       std::vector{StationURL(u"udp:/address=192.0.2.1;port=53")});
    other.wire->sent.clear();
    Probe(liar, {other.urls[1]});
    EXPECT_TRUE(other.wire->sent.empty());

    Probe(other, {StationURL(u"udp:/address=255.255.255.255;port=6112;PID=99"),
                  StationURL(u"udp:/address=no.where;port=6112;PID=99")});
    EXPECT_TRUE(other.wire->sent.empty());
}

TEST_F(NatTraversalTest, ProbesCarryThePublicUrlAndWaitForABusyWire)
{
    Machine& game = Start(Router::Open);
    for (const size_t length : {0, 255, 256})
    {
        game.publicUrl.assign(length, 'u');
        game.wire->sent.clear();
        game.wire->isBusy = true;
        ProtocolCallContext call;
        game.Manager().FetchPublicURL(&call);
        Run(100);
        game.wire->isBusy = false;
        Run(100);

        const std::string url = length < 256 ? game.publicUrl : "";
        const std::string start = "QNA" + (char(url.size()) + url) + "HNT1";
        ASSERT_EQ(game.wire->sent.size(), 1u);
        const ByteVector& datagram = game.wire->sent[0].datagram;
        EXPECT_EQ(std::string(datagram.begin(), datagram.end() - 12), start);
        EXPECT_EQ(log.Contains("(url too long!)"), length == 256);
    }
}

TEST_F(NatTraversalTest, OnlyWholeProbesAreAnswered)
{
    using namespace std::string_literals;
    Machine& game = Start(Router::Open);
    RoutedWire stranger(Router::Open);
    const std::string ping = "HNT1\1\0\0\0\x2a\0\0\0\0\0\0\0"s;
    const std::pair<std::string, bool> cases[] = {
        {"QNA", false},
        {"QNB\0"s + ping, false},
        {"QNA\x11" + ping, false}, // the URL is longer than the rest
        {"QNA\0"s + ping, true},
        {"QNA\3a\nb" + ping, true}};
    for (const auto& [text, isAnswered] : cases)
    {
        game.wire->sent.clear();
        stranger.Send(Net::GetStationAddress(game.urls[0]), ByteVector(text.begin(), text.end()));
        Run(100);
        EXPECT_EQ(game.wire->sent.size(), isAnswered ? 1u : 0u) << text;
    }
    EXPECT_TRUE(log.Contains("reported = [a?b]"));
}

}
