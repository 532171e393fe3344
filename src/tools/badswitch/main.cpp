#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <random>
#include <vector>

#include <arpa/inet.h>
#include <linux/if_ether.h>
#include <linux/if_packet.h>
#include <net/if.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

// usage: badswitch <loss in %> <delay in ms> <up to so many ms more> <interface>...
//
// What comes in at one interface goes out at all others, late, out of order, or not at all. What isn't UDP
// passes at once and always, so that the machines know each other's hardware addresses.

using Clock = std::chrono::steady_clock;

struct Frame
{
    std::vector<std::uint8_t> bytes;
    int from; // socket
};

static int OpenInterface(const char* name)
{
    const int line = socket(AF_PACKET, SOCK_RAW, htons(ETH_P_ALL));
    sockaddr_ll address = {};
    address.sll_family = AF_PACKET;
    address.sll_protocol = htons(ETH_P_ALL);
    address.sll_ifindex = static_cast<int>(if_nametoindex(name));
    if (address.sll_ifindex == 0 || bind(line, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
    {
        std::fprintf(stderr, "badswitch: %s: %s\n", name, std::strerror(errno));
        std::exit(1);
    }
    return line;
}

/// Takes the checksum out of a UDP datagram: the sender's system leaves it to hardware that isn't there.
/// False for other frames.
static bool PrepareUdp(std::vector<std::uint8_t>& frame)
{
    constexpr std::size_t Ip = ETH_HLEN, Protocol = Ip + 9, FragmentOffset = Ip + 6;
    if (frame.size() < Ip + 20 || frame[12] != 8 || frame[13] != 0 || frame[Protocol] != IPPROTO_UDP)
    {
        return false;
    }
    const std::size_t checksum = Ip + (frame[Ip] & 15) * 4 + 6;
    const bool isFirstPart = (frame[FragmentOffset] & 0x1F) == 0 && frame[FragmentOffset + 1] == 0;
    if (isFirstPart && frame.size() >= checksum + 2)
    {
        frame[checksum] = frame[checksum + 1] = 0;
    }
    return true;
}

int main(int count, char** arguments)
{
    if (count < 6)
    {
        std::fprintf(stderr,
                     "usage: badswitch <loss in %%> <delay in ms> <up to so many ms more> <interface>...\n");
        return 1;
    }
    const double loss = std::atof(arguments[1]) / 100;
    const std::chrono::milliseconds delay(std::atoi(arguments[2]));
    const int jitter = std::atoi(arguments[3]);

    std::vector<pollfd> lines;
    for (int i = 4; i < count; ++i)
    {
        lines.push_back({OpenInterface(arguments[i]), POLLIN, 0});
    }

    std::minstd_rand random(std::random_device{}());
    std::multimap<Clock::time_point, Frame> waiting; // by the time at which they go on
    for (;;)
    {
        const auto now = Clock::now();
        while (!waiting.empty() && waiting.begin()->first <= now)
        {
            const Frame& frame = waiting.begin()->second;
            for (const pollfd& line : lines)
            {
                if (line.fd != frame.from && send(line.fd, frame.bytes.data(), frame.bytes.size(), 0) < 0)
                {
                    continue; // that machine is gone
                }
            }
            waiting.erase(waiting.begin());
        }

        int patience = 1000; // milliseconds
        if (!waiting.empty())
        {
            const auto rest = std::chrono::ceil<std::chrono::milliseconds>(waiting.begin()->first - now);
            patience = static_cast<int>(rest.count());
        }
        poll(lines.data(), lines.size(), patience);

        for (const pollfd& line : lines)
        {
            std::array<std::uint8_t, 65536> buffer;
            sockaddr_ll from;
            socklen_t fromSize = sizeof from;
            for (ssize_t size; (size = recvfrom(line.fd, buffer.data(), buffer.size(), MSG_DONTWAIT,
                                                reinterpret_cast<sockaddr*>(&from), &fromSize)) > 0;)
            {
                if (from.sll_pkttype == PACKET_OUTGOING)
                {
                    continue; // we sent it ourselves
                }
                Frame frame{{buffer.begin(), buffer.begin() + size}, line.fd};
                auto due = Clock::now();
                if (PrepareUdp(frame.bytes))
                {
                    if (std::uniform_real_distribution<>()(random) < loss)
                    {
                        continue;
                    }
                    due += delay + std::chrono::milliseconds(random() % static_cast<unsigned>(jitter + 1));
                }
                waiting.emplace(due, std::move(frame));
            }
        }
    }
}
