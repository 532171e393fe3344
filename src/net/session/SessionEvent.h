#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <variant>

#include "kits/calc/ByteBuffer.h"
#include "net/session/Peer.h"

/// What a game session tells the feature that owns it.
namespace Net
{

/// How something ended. Codes above these come from the feature's own checks of joining peers.
struct SessionOperationInfo
{
    static constexpr int Success = 0, TimedOut = 1, Session = 2;

    int code = -1;
    std::string text = "INVALID";
};

/// A peer as it was when the event was made.
struct SessionPeerDescriptor
{
    PeerId id = 0;
    bool isLocal = false;
    bool isHost = false;

    bool operator==(const SessionPeerDescriptor&) const = default;
};

/// A peer, this machine's own included, is in the session. `customData`: what it joined with.
struct NewPeerAcceptedEventEx
{
    SessionPeerDescriptor peer;
    ByteVector customData;

    bool operator==(const NewPeerAcceptedEventEx&) const = default;
};

/// A peer has left. When it is this machine's own, the session is over.
struct PeerDisconnectionEvent
{
    SessionOperationInfo reason;
    SessionPeerDescriptor peer;
    ByteVector customData;
};

struct GameDataReceivedEvent
{
    SessionPeerDescriptor sender;
    ByteVector payload;
    uint32_t channel = 0;
};

struct GameVoiceReceivedEvent
{
    SessionPeerDescriptor sender;
    ByteVector payload;
};

struct PeerHostMigrationEvent
{
    SessionPeerDescriptor previousHost, newHost;
};

/// A session on the local network has made itself heard.
struct SessionFoundEvent
{
    uint64_t sessionId = 0;
    std::string address; // to connect to
    ByteVector sessionData;
    int64_t foundTime = 0; // seconds since 1970
};

/// How hosting or joining ended.
struct ConnectionEvent
{
    SessionOperationInfo result;
};

using SessionEvent =
    std::variant<NewPeerAcceptedEventEx, PeerDisconnectionEvent, GameDataReceivedEvent,
                 GameVoiceReceivedEvent, PeerHostMigrationEvent, SessionFoundEvent, ConnectionEvent>;

}
