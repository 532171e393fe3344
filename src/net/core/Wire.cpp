#include "net/core/Wire.h"

namespace Net
{

size_t Wire::SendMany(std::span<const Outgoing> datagrams)
{
    size_t done = 0;
    while (done < datagrams.size() && Send(datagrams[done].to, datagrams[done].datagram) != SendResult::Busy)
    {
        ++done;
    }
    return done;
}

}
