/*
 * Checks that a peer whose direct route hasn't opened yet puts its acknowledgement into the proxy
 * list, to go by way of the host.
 */
#include "net/session/Peer.h"

#include <gtest/gtest.h>

#include "kits/host/TestHost.h"
#include "tests/net/MemoryNetwork.h"

using namespace Net;

TEST(Peers, AcknowledgeThroughTheHostWhileARouteIsStillOpening)
{
    Plat::FakeClock clock;
    Plat::Time::SetClock(&clock);
    {
        // Everything made in this block is gone before the fake clock is taken away.
        MemoryNetwork network;
        Transport transport(network.AddMachine());
        Peer peer(transport);
        peer.AllocateRoute(Address::Parse("WINaddr:10.0.0.9:6112;"));

        constexpr uint32_t number = 1;
        ByteVector packet;
        PeerHeader{.flags = PeerHeader::Reliable, .sequence = number}.Write(packet);
        packet.push_back(0);
        peer.ProcessIncomingPacket(packet);
        // A second passes so that the acknowledgement is due when Process looks.
        clock.Sleep(1000);
        ProxyList proxies;
        peer.Process(GetElapsedMilliseconds(), proxies);

        std::vector<uint32_t> acknowledged;
        proxies.Keep([&](const ProxyList::Entry& entry) {
            acknowledged.push_back(entry.header.ackBase);
            return true;
        });
        EXPECT_EQ(acknowledged, std::vector<uint32_t>{number});
    }
    Plat::Time::SetClock(nullptr);
}
