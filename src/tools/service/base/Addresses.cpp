#include "tools/service/base/Addresses.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>

namespace Ostra
{

namespace
{
uint32_t GetIp(const Descriptor& socket, int (*getEnd)(int, sockaddr*, socklen_t*))
{
    sockaddr_in end{};
    socklen_t size = sizeof end;
    getEnd(socket.Get(), reinterpret_cast<sockaddr*>(&end), &size);
    return end.sin_addr.s_addr;
}

bool IsWithin(uint32_t ip, uint32_t network, int bits)
{
    return (ntohl(ip) ^ network) >> (32 - bits) == 0;
}

bool IsPrivate(uint32_t ip)
{
    // 10/8, 100.64/10, 127/8, 169.254/16, 172.16/12, 192.168/16
    constexpr std::pair<uint32_t, int> networks[] = {{0x0A000000, 8},  {0x64400000, 10}, {0x7F000000, 8},
                                                     {0xA9FE0000, 16}, {0xAC100000, 12}, {0xC0A80000, 16}};
    return std::ranges::any_of(networks,
                               [=](const auto& each) { return IsWithin(ip, each.first, each.second); });
}
}

uint32_t GetPeerIp(const Descriptor& socket)
{
    return GetIp(socket, getpeername);
}

uint32_t GetOwnIp(const Descriptor& socket)
{
    return GetIp(socket, getsockname);
}

bool MayBeReachedAt(uint32_t caller, uint32_t address)
{
    return IsWithin(address, ntohl(caller), 24) || IsPrivate(address) || IsPrivate(caller);
}

}
