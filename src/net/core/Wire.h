#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "kits/calc/ByteBuffer.h"
#include "net/core/Address.h"
#include "net/core/Memory.h"

namespace Net
{

/// Carries datagrams between machines, whole or not at all. It may lose, repeat and reorder them, and anybody
/// can send some. Under the network lock.
class Wire : public SessionMemoryPool
{
public:
    enum class SendResult
    {
        Sent,
        Busy, // nothing went out; the same again later
        Failed
    };

    /// What every network on the way carries in one piece.
    static constexpr size_t MaxDatagramSize = 1440;
    /// Datagrams above this never arrive. More than the size above, because what a peer packs may exceed it
    /// by its own headers.
    static constexpr size_t MaxReceivedSize = 2048;

    virtual ~Wire() = default;

    /// Where others on the local network reach this machine; invalid without a network.
    virtual Address GetLocalAddress() const = 0;

    /// Every machine on the local network receives what is sent there, perhaps this one too.
    virtual Address GetBroadcastAddress() const = 0;

    /// Never waits.
    virtual SendResult Send(const Address& to, std::span<const uint8_t> datagram) = 0;

    struct Outgoing
    {
        Address to;
        ByteVector datagram;
    };

    /// Sends them in order, as far as that goes without waiting. Answers how many are done with, sent or
    /// lost.
    virtual size_t SendMany(std::span<const Outgoing> datagrams);

    /// Takes one datagram that has arrived; false when there is none.
    virtual bool Receive(Address& from, ByteVector& datagram) = 0;
};

}
