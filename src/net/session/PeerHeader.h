#pragma once

#include <cstdint>
#include <span>

#include "kits/calc/ByteBuffer.h"

namespace Net
{

/// Stands in front of everything that one member of a session tells another. Each way has its own numbers,
/// and each kind of delivery too: ordered, reliable without order, and unreliable but never backwards. They
/// start at 1; 0 is none.
struct PeerHeader
{
    static constexpr size_t Size = 16;

    enum Flag : uint8_t
    {
        Reliable = 0x01, // sent again until acknowledged
        Sequenced = 0x02,
        Compressed = 0x04,
        Reserved = 0x08,
        AckOnly = 0x10, // nothing follows
        Segment = 0x20, // one piece of a longer payload
        LastSegment = 0x40
    };

    uint8_t flags = 0;
    uint32_t sequence = 0;

    // What the sender has received. `ackMask` names numbers after `ackBase`: bit 0 the next one, bit 1 the
    // one after.
    uint32_t ackBase = 0;
    uint16_t ackMask = 0;
    uint32_t ackOrdered = 0; // this ordered number and all before it

    /// Appends.
    void Write(ByteVector& packet) const;
    /// False when the packet doesn't begin with one.
    bool Read(std::span<const uint8_t> packet);
};

}
