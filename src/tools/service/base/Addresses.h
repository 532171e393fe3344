#pragma once

#include <cstdint>
#include <unordered_map>

#include "tools/service/base/Poller.h"

/// IPv4 addresses, in network order.
namespace Ostra
{

uint32_t GetPeerIp(const Descriptor& socket);
uint32_t GetOwnIp(const Descriptor& socket);

/// Whether a caller may have the other players send to that address: it is his own or its neighbour (large
/// routers have several), or no stranger on the internet can have it. The service's own network is trusted.
bool MayBeReachedAt(uint32_t caller, uint32_t address);

/// When all places are taken, one machine must not keep the others out. Gives a connection of the address
/// that has most, or null when the newcomer's has about as many. `bySocket`: a map whose values have an `ip`.
template<class Map> typename Map::mapped_type* FindOneTooMany(Map& bySocket, uint32_t newcomer)
{
    std::unordered_map<uint32_t, size_t> counts;
    typename Map::mapped_type* found = nullptr;
    size_t most = 0;
    for (auto& [socket, connection] : bySocket)
    {
        if (const size_t count = ++counts[connection.ip]; count > most)
        {
            most = count;
            found = &connection;
        }
    }
    return most > counts[newcomer] + 1 ? found : nullptr;
}

}
