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

// What comes in at one interface goes out at all others, late, out of order, twice, or not at all. What isn't
// UDP passes at once and always, so that the machines know each other's hardware addresses.

using Clock = std::chrono::steady_clock;

struct Frame
{
    std::vector<uint8_t> bytes;
    int from; // socket
};

namespace
{
int OpenInterface(const char* name)
{
    const int line = socket(AF_PACKET, SOCK_RAW, htons(ETH_P_ALL));
    sockaddr_ll address = {};
    address.sll_family = AF_PACKET;
    address.sll_protocol = htons(ETH_P_ALL);
    address.sll_ifindex = int(if_nametoindex(name));
    if (address.sll_ifindex == 0 || bind(line, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
    {
        std::fprintf(stderr, "badswitch: %s: %s\n", name, std::strerror(errno));
        std::exit(1);
    }
    return line;
}

/// Takes the checksum out of a UDP datagram: the sender's system leaves it to hardware that isn't there.
/// False for other frames.
bool PrepareUdp(std::vector<uint8_t>& frame)
{
    constexpr size_t Ip = ETH_HLEN, Protocol = Ip + 9, FragmentOffset = Ip + 6;
    if (frame.size() < Ip + 20 || frame[12] != 8 || frame[13] != 0 || frame[Protocol] != IPPROTO_UDP)
    {
        return false;
    }
    const size_t checksum = Ip + (frame[Ip] & 15) * 4 + 6;
    const bool isFirstPart = (frame[FragmentOffset] & 0x1F) == 0 && frame[FragmentOffset + 1] == 0;
    if (isFirstPart && frame.size() >= checksum + 2)
    {
        frame[checksum] = frame[checksum + 1] = 0;
    }
    return true;
}
}

class Switch
{
public:
    double loss = 0, repeats = 0; // shares, 0 to 1
    std::chrono::milliseconds delay{0};
    unsigned jitter = 0; // milliseconds

    void AddInterface(const char* name) { mLines.push_back({OpenInterface(name), POLLIN, 0}); }

    void Run()
    {
        for (;;)
        {
            PassOn();
            const auto rest = mWaiting.empty() ? Clock::duration(std::chrono::seconds(1))
                                               : mWaiting.begin()->first - Clock::now();
            const auto patience = std::chrono::ceil<std::chrono::milliseconds>(rest).count();
            poll(mLines.data(), mLines.size(), std::max(int(patience), 0));
            for (const pollfd& line : mLines)
            {
                Take(line.fd);
            }
        }
    }

private:
    /// What is due.
    void PassOn()
    {
        const auto now = Clock::now();
        for (; !mWaiting.empty() && mWaiting.begin()->first <= now; mWaiting.erase(mWaiting.begin()))
        {
            const Frame& frame = mWaiting.begin()->second;
            for (const pollfd& line : mLines)
            {
                if (line.fd != frame.from)
                {
                    // fails when that machine is gone
                    send(line.fd, frame.bytes.data(), frame.bytes.size(), 0);
                }
            }
        }
    }

    void Take(int line)
    {
        sockaddr_ll from;
        socklen_t fromSize = sizeof from;
        for (ssize_t size; (size = recvfrom(line, mBuffer.data(), mBuffer.size(), MSG_DONTWAIT,
                                            reinterpret_cast<sockaddr*>(&from), &fromSize)) > 0;)
        {
            if (from.sll_pkttype != PACKET_OUTGOING) // else we sent it ourselves
            {
                Delay({{mBuffer.begin(), mBuffer.begin() + size}, line});
            }
        }
    }

    void Delay(Frame frame)
    {
        auto due = Clock::now();
        if (PrepareUdp(frame.bytes))
        {
            if (Chance(repeats))
            {
                mWaiting.emplace(due + delay + std::chrono::milliseconds(mRandom() % 3000), frame);
            }
            if (Chance(loss))
            {
                return;
            }
            due += delay + std::chrono::milliseconds(mRandom() % (jitter + 1));
        }
        mWaiting.emplace(due, std::move(frame));
    }

    bool Chance(double share) { return std::uniform_real_distribution<>()(mRandom) < share; }

    std::vector<pollfd> mLines;
    std::multimap<Clock::time_point, Frame> mWaiting; // by the time at which they go on
    std::array<uint8_t, 65536> mBuffer;
    std::minstd_rand mRandom{std::random_device{}()};
};

int main(int count, char** arguments)
{
    if (count < 7)
    {
        std::fprintf(stderr,
                     "usage: badswitch <loss in %%> <delay in ms> <up to so many ms more> <repeats in %%> "
                     "<interface>...\n");
        return 1;
    }
    static Switch device;
    device.loss = std::atof(arguments[1]) / 100;
    device.delay = std::chrono::milliseconds(std::atoi(arguments[2]));
    device.jitter = unsigned(std::atoi(arguments[3]));
    device.repeats = std::atof(arguments[4]) / 100;
    for (int i = 5; i < count; ++i)
    {
        device.AddInterface(arguments[i]);
    }
    device.Run();
}
