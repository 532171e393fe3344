#pragma once

#include <cstdint>
#include <vector>

#include "net/session/SessionEvent.h"
#include "net/session/Transport.h"

namespace Net
{

/// When the sessions of this machine look for others again. One for all of them.
class SeekTimer
{
public:
    /// True at once after the start.
    bool IsDue() const;
    void Restart();

private:
    int64_t mNext = 0; // seconds
};

/// Finds sessions on the local network, and lets a hosted one be found.
class BroadcastListener
{
public:
    BroadcastListener(Transport& transport, SeekTimer& timer) : mTransport(transport), mTimer(timer) {}

    /// Looks at every message that belongs to no channel.
    void OnUnroutedPacket(const Address& from, std::span<const uint8_t> message);

    /// The next UpdateHost shows the session without having been asked.
    void Announce() { mMustAnswer = true; }

    // One of them in each tick.

    /// Answers when another machine has asked. Without data the session stays hidden.
    void UpdateHost(uint64_t sessionId, const ByteVector& sessionData);
    /// Asks from time to time.
    void UpdateSeeker();

    /// What has answered since the last call.
    std::vector<SessionFoundEvent> TakeFound();

private:
    Transport& mTransport;
    SeekTimer& mTimer;
    bool mMustAnswer = false;
    std::vector<SessionFoundEvent> mFound;
};

}
