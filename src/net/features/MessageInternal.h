#pragma once

#include <map>

#include "net/features/MessageInterface.h"

namespace Net
{

class Session;
struct GameDataReceivedEvent;

/// Carries the messages of all channels over game sessions: that of the match, and any other one that is
/// named.
class MessageInternal : public MessageInterface
{
public:
    static MessageInternal& Get();

    bool CreateChannel(uint32_t channel, bool reliable, bool sequenced) override;
    bool DestroyChannel(uint32_t channel) override;

    bool SendToPeer(uint32_t channel, Payload payload, StationId peer) override;
    bool SendToAll(uint32_t channel, Payload payload) override;
    bool SendToHost(uint32_t channel, Payload payload) override;

    const Counters& GetCounters() const override { return mCounters; }

    /// The owner of the match's session sets it here, and resets it to null before the session is destroyed.
    void SetMatchSession(Session* session) { mMatchSession = session; }

    bool SendToPeerOnSession(Session& session, uint32_t channel, Payload payload, StationId peer);
    bool SendToAllOnSession(Session& session, uint32_t channel, Payload payload);
    bool SendToHostOnSession(Session& session, uint32_t channel, Payload payload);

    /// Called with a session's game data by the feature that takes the session's events. All listeners have
    /// been notified when this returns. False: the channel is unknown.
    bool Deliver(const GameDataReceivedEvent& data);

private:
    struct Channel
    {
        bool isReliable, isSequenced;
    };

    /// `peer`: 0 for all.
    bool Send(Session& session, uint32_t channel, Payload payload, uint8_t peer);

    std::map<uint32_t, Channel> mChannels;
    Counters mCounters;
    Session* mMatchSession = nullptr;
};

}
