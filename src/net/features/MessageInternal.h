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
    bool CreateChannel(std::uint32_t channel, bool reliable, bool sequenced) override;
    bool DestroyChannel(std::uint32_t channel) override;

    bool SendToPeer(std::uint32_t channel, Payload payload, StationId peer) override;
    bool SendToAll(std::uint32_t channel, Payload payload) override;
    bool SendToHost(std::uint32_t channel, Payload payload) override;

    const Counters& GetCounters() const override { return mCounters; }

    /// Whoever owns the session of the match names it here, and takes it back with null before it goes.
    void SetMatchSession(Session* session) { mMatchSession = session; }

    bool SendToPeerOnSession(Session& session, std::uint32_t channel, Payload payload, StationId peer);
    bool SendToAllOnSession(Session& session, std::uint32_t channel, Payload payload);
    bool SendToHostOnSession(Session& session, std::uint32_t channel, Payload payload);

    /// Called with the game data of a session by whoever takes its events. The listeners have heard it when
    /// this returns. False: it came on no channel of ours.
    bool Deliver(const GameDataReceivedEvent& data);

private:
    struct Channel
    {
        bool isReliable, isSequenced;
    };

    /// `peer`: 0 for all.
    bool Send(Session& session, std::uint32_t channel, Payload payload, std::uint8_t peer);

    std::map<std::uint32_t, Channel> mChannels;
    Counters mCounters;
    Session* mMatchSession = nullptr;
};

}
