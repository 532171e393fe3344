#pragma once

#include <cstdint>
#include <span>

#include "net/core/Memory.h"
#include "net/core/StationId.h"

namespace Net
{

/// Messages between the peers of a match. Each belongs to a channel, named by four letters (see dbChannel);
/// what comes in on one reaches its MessageListeners as events. Main thread.
class MessageInterface : public NetworkMemoryPool
{
public:
    using Payload = std::span<const uint8_t>;

    /// Since the program started; they may wrap.
    struct Counters
    {
        uint32_t bytesSent = 0, bytesReceived = 0, messagesSent = 0, messagesReceived = 0;
    };

    virtual ~MessageInterface() = default;

    /// Messages of a channel that wasn't created are refused on arrival. `reliable`: none gets lost;
    /// `sequenced`: none arrives after a later one. False when the channel exists.
    virtual bool CreateChannel(uint32_t channel, bool reliable, bool sequenced) = 0;
    virtual bool DestroyChannel(uint32_t channel) = 0;

    // In the session of the match. At most 65535 bytes. False: it doesn't go out.

    virtual bool SendToPeer(uint32_t channel, Payload payload, StationId peer) = 0;
    /// To every peer but this one. True without a session, too: then there is nobody else.
    virtual bool SendToAll(uint32_t channel, Payload payload) = 0;
    virtual bool SendToHost(uint32_t channel, Payload payload) = 0;

    virtual const Counters& GetCounters() const = 0;
};

}
