#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/core/Lock.h"
#include "net/session/Session.h"

// Messages between the peers of a session, leaving, and host migration.

namespace Net
{

namespace
{
constexpr int64_t NudgeSeconds = 2;
constexpr int64_t IntegrityCheckSeconds = 2;
constexpr int IntegrityChecks = 12;

SessionPeerDescriptor Describe(const Peer& peer)
{
    return {peer.id, peer.isLocal, peer.isHost};
}

PeerPayload MakeRemoval(const SessionOperationInfo& reason, PeerId peer)
{
    return MakePayload(SessionMessage::RemovePeerMessage{uint32_t(reason.code), reason.text, peer});
}

/// Why the peer can't be the host, as a log format for its id; null when it can.
const char* GetObstacleToHosting(const Peer& peer)
{
    if (peer.isMarkedForDeath)
    {
        return "Session::SelectNewSessionHost - peer %u markedfordeath can't be host";
    }
    if (peer.isPending)
    {
        return "Session::SelectNewSessionHost - peer %u is pending can't be host";
    }
    return peer.HasUsableRoute() ? nullptr
                                 : "Session::SelectNewSessionHost - peer %u is not connected can't be host";
}
}

// Game data

bool Session::SendData(SendMode mode, PeerId target, uint32_t channel, std::span<const uint8_t> data)
{
    ScopedLock lock;
    if (!mLocalPeer || mLocalPeer->isMarkedForDeath)
    {
        dbTimeStampedTracefAux(mLocalPeer ? "Session::SendData local peer is marked for death, not sending"
                                          : "Session::SendData local peer is missing, not sending");
        return false;
    }
    std::vector<Peer*> targets;
    for (const auto& peer : mPeers)
    {
        if (!(target == 0 ? !peer->isLocal : peer->id == target) || peer->isPending)
        {
            continue;
        }
        if (peer->isMarkedForDeath)
        {
            dbTimeStampedTracefAux("Session::SendData PeerID %u is marked for death, skipping send",
                                   peer->id);
            continue;
        }
        targets.push_back(peer.get());
    }
    if (target == 0)
    {
        mLastSentToAll = GetSteadySeconds();
    }
    else if (!FindPeer(target))
    {
        dbTimeStampedTracefAux("Session::SendData - Send PeerID %u, peer does not exist, skipping send.",
                               target);
    }

    // Through the host all peers get the same copy, the host included.
    auto proxyTargets = size_t(std::count_if(targets.begin(), targets.end(),
                                             [](const Peer* peer) { return !peer->HasOpenRoute(); }));
    proxyTargets += proxyTargets != 0 && targets.size() > 1;

    const PeerPayload payload =
        MakePayload(SessionMessage::GameDataMessage{channel, {data.begin(), data.end()}});
    bool isSent = false;
    for (Peer* peer : targets)
    {
        isSent |= peer->Send(payload, mode, mLocalPeer->isHost ? nullptr : &mProxies, proxyTargets);
    }
    return isSent;
}

void Session::On(Peer& sender, SessionMessage::GameDataMessage& message)
{
    if (mLocalPeer->id == 0)
    {
        TraceBounded("Session::ProcessPeerMessages GAMEDATA showed up before ADDPEER - ignoring out of order "
                     "delivery?");
        return;
    }
    mEvents.push_back(GameDataReceivedEvent{Describe(sender), std::move(message.payload), message.channel});
}

void Session::On(Peer& sender, SessionMessage::GameVoiceMessage& message)
{
    mEvents.push_back(GameVoiceReceivedEvent{Describe(sender), std::move(message.payload)});
}

// Messages that the host passes on

void Session::ProcessOutgoingProxyMessages()
{
    if (mProxies.IsEmpty())
    {
        return;
    }
    Peer* host = FindHost();
    if (!host || host->isLocal)
    {
        dbTimeStampedTracefAux(
            host ? "Session::ProcessOutgoingProxyMessages host has outgoing proxy messages, why?"
                 : "Session::ProcessOutgoingProxyMessages hostPeer is null, why?");
        mProxies.Clear();
        return;
    }
    mProxies.Keep([this](const ProxyList::Entry& entry) {
        const Peer* target = FindPeer(entry.target);
        if (target && !target->isMarkedForDeath)
        {
            return true;
        }
        dbTimeStampedTracefAux(
            target ? "Session::ProcessOutgoingProxyMessages peer %u is marked for deletion (skipping)"
                   : "Session::ProcessOutgoingProxyMessages peer %u is presumably deleted (skipping)",
            entry.target);
        return false;
    });
    for (const SessionMessage::ProxyMessage& message : mProxies.TakeMessages(mLocalPeer->id))
    {
        ByteVector packet;
        SessionMessage::Write(message, packet);
        host->SendRaw(packet);
    }
}

void Session::On(Peer& sender, SessionMessage::ProxyMessage& message)
{
    const size_t headersSize = message.targets.size() * PeerHeader::Size;
    if (message.relay.size() < headersSize)
    {
        TraceBounded("Session::ProcessPeerMessages dropping PROXY message (malformed payload) from peerID %u "
                     "via peerID %u",
                     message.source, sender.id);
        return;
    }
    const std::span<const uint8_t> relay = message.relay;
    for (size_t i = 0; i < message.targets.size(); ++i)
    {
        const std::span<const uint8_t> header = relay.subspan(i * PeerHeader::Size, PeerHeader::Size);
        ByteVector packet(header.begin(), header.end());
        packet.insert(packet.end(), relay.begin() + ptrdiff_t(headersSize), relay.end());
        if (message.targets[i] == mLocalPeer->id)
        {
            TakeRelayed(sender, message.source, packet);
        }
        else
        {
            PassOn(sender, message.source, message.targets[i], packet);
        }
    }
}

/// A peer may only send in its own name. Only the host may relay messages of other peers.
void Session::TakeRelayed(const Peer& sender, PeerId source, std::span<const uint8_t> packet)
{
    Peer* speaker = FindPeer(source);
    const char* refusal = nullptr;
    if (speaker == &sender && !mLocalPeer->isHost)
    {
        refusal = "Session::ProcessPeerMessages dropping PROXY message (self proxy attempt) from peerID %u "
                  "via peerID %u for peerID %u";
    }
    else if (speaker && speaker->isHost)
    {
        refusal = "Session::ProcessPeerMessages dropping PROXY message (claimed source is host) from peerID "
                  "%u via peerID %u for peerID %u";
    }
    else if (!speaker || (mLocalPeer->isHost ? speaker != &sender : !sender.isHost))
    {
        refusal = "Session::ProcessPeerMessages dropping PROXY message from unknown peerID %u via peerID %u "
                  "for peerID %u";
    }
    if (refusal)
    {
        TraceBounded(refusal, source, sender.id, mLocalPeer->id);
    }
    else
    {
        speaker->ProcessIncomingPacket(packet);
    }
}

void Session::PassOn(const Peer& sender, PeerId source, PeerId target, std::span<const uint8_t> packet)
{
    if (!mLocalPeer->isHost)
    {
        TraceBounded("Session::ProcessPeerMessages dropping PROXY message from peerID %u via peerID %u for "
                     "peer %u (we're not host)",
                     source, sender.id, target);
        return;
    }
    Peer* receiver = FindPeer(target);
    if (source != sender.id || !receiver)
    {
        TraceBounded("Session::ProcessPeerMessages dropping PROXY message from peerID %u via peerID %u for "
                     "peerID %u (unknown src or dst)",
                     source, sender.id, target);
        return;
    }
    ByteVector message;
    if (SessionMessage::Write(SessionMessage::ProxyMessage{source, {target}, {packet.begin(), packet.end()}},
                              message))
    {
        receiver->SendRaw(message);
    }
}

// Leaving

void Session::SendToMembers(const PeerPayload& payload) const
{
    for (const auto& peer : mPeers)
    {
        if (!peer->isLocal && !peer->isPending)
        {
            peer->Send(payload, SendMode::ReliableSequenced);
        }
    }
}

/// From now on the peer gets nothing and is not heard. It goes when the feature takes the event.
/// `trace` is a format for its id.
void Session::Bury(Peer& peer, const SessionOperationInfo& reason, const char* trace)
{
    if (!peer.isMarkedForDeath)
    {
        peer.isMarkedForDeath = true;
        mEvents.push_back(PeerDisconnectionEvent{reason, Describe(peer), peer.customData});
        dbTimeStampedTracefAux(trace, peer.id);
    }
}

void Session::Disconnect(const SessionOperationInfo& reason)
{
    ScopedLock lock;
    if (!mLocalPeer || mLocalPeer->isMarkedForDeath)
    {
        dbTimeStampedTracefAux("Session::Disconnect already dropped, nonexistent local peer");
        return;
    }
    if (mLocalPeer->id == 0)
    {
        dbTimeStampedTracefAux("Session::Disconnect dropping out before we're connected");
        mEvents.push_back(ConnectionEvent{reason});
        mLocalPeer = nullptr;
        mPeers.clear();
        mState = State::Disconnected;
        return;
    }
    if (mLocalPeer->isHost)
    {
        SendToMembers(MakeRemoval(reason, mLocalPeer->id));
    }
    else if (Peer* host = FindHost())
    {
        SessionMessage::DropoutPeerMessage message;
        message.reason = uint32_t(reason.code);
        message.reasonText = reason.text;
        message.peer = mLocalPeer->id;
        host->Send(MakePayload(message), SendMode::ReliableSequenced);
    }
    mTransport.Flush();
    for (const auto& peer : mPeers)
    {
        if (!peer->isLocal && !peer->isPending)
        {
            Bury(*peer, {SessionOperationInfo::Session, "SessionOperationInfo::SESSION"},
                 "Session is marking PeerID %u for death");
        }
    }
    Bury(*mLocalPeer, reason, "Session is marking the local peer PeerID %u for death");
}

bool Session::KickOut(PeerId id, const SessionOperationInfo& reason)
{
    ScopedLock lock;
    Peer* peer = FindPeer(id);
    if (!mLocalPeer || !mLocalPeer->isHost || !peer || peer->isLocal)
    {
        dbTimeStampedTracefAux(mLocalPeer ? "Session::KickOut unable to kick nonexistent peer"
                                          : "Session::KickOut unable to kick, nonexistent local peer");
        return false;
    }
    SendToMembers(MakeRemoval(reason, id));
    Bury(*peer, reason, "Session host is marking PeerID %u for death");
    return true;
}

void Session::On(Peer& sender, SessionMessage::RemovePeerMessage& message)
{
    if (!sender.isHost)
    {
        return;
    }
    HearFromHost();
    Peer* removed = FindPeer(message.peer);
    if (!removed)
    {
        dbTimeStampedTracefAux(
            "Session::ProcessPeerMessages Message::REMOVEPEER ignored peer already removed");
        return;
    }
    constexpr const char* trace =
        "Session::ProcessPeerMessages LocalPeer is marking PeerID %u for death on instruction from Host";
    if (removed->isHost)
    {
        SelectNewSessionHost();
    }
    if (removed->isLocal)
    {
        for (const auto& peer : mPeers)
        {
            if (!peer->isLocal && peer->id != 0)
            {
                Bury(*peer, {SessionOperationInfo::Session, "SessionOperationInfo::SESSION"}, trace);
            }
        }
    }
    Bury(*removed, {int(message.reason), std::move(message.reasonText)}, trace);
}

void Session::On(Peer& sender, SessionMessage::DropoutPeerMessage& message)
{
    if (sender.isHost)
    {
        TraceBounded("Session::ProcessPeerMessages, ignoring dropout message that claims to come from the "
                     "host, who doesn't send Dropout messages");
        return;
    }
    if (message.peer != sender.id)
    {
        TraceBounded("Session::ProcessPeerMessages, Peer %u sent a dropout message for Peer %u, ignoring "
                     "because they don't match",
                     sender.id, message.peer);
        return;
    }
    if (sender.isMarkedForDeath)
    {
        TraceBounded("Session::ProcessPeerMessages, Peer %u already marked for death", sender.id);
        return;
    }
    const SessionOperationInfo reason{SessionOperationInfo::Session, "Dropout"};
    Bury(sender, reason,
         "Session::ProcessPeerMessages Session Host is marking PeerID %u for death by dropout request");
    SendToMembers(MakeRemoval(reason, sender.id));
}

// Membership and host migration

void Session::UpdateHost()
{
    // A host that is silent for long says something now and then: a peer that has closed our channel answers
    // that.
    const bool isNudging = mNow - mLastSentToAll >= NudgeSeconds;
    if (isNudging)
    {
        mLastSentToAll = mNow;
    }
    for (const auto& peer : mPeers)
    {
        if (peer->isLocal || peer->isPending || peer->isMarkedForDeath)
        {
            continue;
        }
        if (auto check = std::exchange(peer->earlyCheck, std::nullopt))
        {
            On(*peer, *check);
        }
        if (!peer->HasUsableRoute())
        {
            const SessionOperationInfo reason{SessionOperationInfo::Session, "No longer connected to host"};
            Bury(*peer, reason, "Session Host is marking PeerID %u for death for losing its connection");
            SendToMembers(MakeRemoval(reason, peer->id));
        }
        else if (isNudging)
        {
            peer->SendNudge();
        }
    }
}

void Session::UpdateMember()
{
    Peer* host = FindHost();
    if (!host)
    {
        dbTimeStampedTracefAux("Session Process - host peer is null");
        return;
    }
    if (!host->HasUsableRoute() && !host->isMarkedForDeath)
    {
        Peer* lost = std::exchange(host, SelectNewSessionHost());
        Bury(*lost, {SessionOperationInfo::Session, "Lost connection"},
             "Session LocalPeer is marking old Host PeerID %u for death due to lost connection");
    }
    if (host->isMarkedForDeath)
    {
        dbTimeStampedTracefAux("Session Process - Host PeerID %u is marked for death", host->id);
        return;
    }
    // A host that dropped us while we could not hear it still answers pings. Only a message on the closed
    // channel makes it say so.
    if (mNow - host->lastHeard > 3 * NudgeSeconds && mNow - mLastSentToAll >= NudgeSeconds)
    {
        mLastSentToAll = mNow;
        host->SendNudge();
    }
    if (mIntegrityChecksLeft != 0 && host->HasUsableRoute() &&
        mNow - mLastIntegrityCheck >= IntegrityCheckSeconds)
    {
        mLastIntegrityCheck = mNow;
        --mIntegrityChecksLeft;
        SendIntegrityCheck(*host);
    }
}

/// The connected peer with the lowest id. All come to the same result, so that they need no vote.
Peer* Session::SelectNewSessionHost()
{
    Peer* previous = FindHost();
    Peer* next = nullptr;
    for (const auto& peer : mPeers)
    {
        if (const char* obstacle = GetObstacleToHosting(*peer))
        {
            dbTimeStampedTracefAux(obstacle, peer->id);
        }
        else if (peer.get() != previous && (!next || peer->id < next->id))
        {
            next = peer.get();
        }
    }
    if (!next)
    {
        next = mLocalPeer;
        dbTimeStampedTracefAux(
            "Session::SelectNewSessionHost - can't find peer to migrate, select local peer %u to host",
            next->id);
    }
    dbTimeStampedTracefAux(
        "Session::SelectNewSessionHost - Select peer %u to be next host (previously peer %u)", next->id,
        previous->id);
    previous->isHost = false;
    next->isHost = true;
    mEvents.push_back(PeerHostMigrationEvent{Describe(*previous), Describe(*next)});
    mChoiceEnd = mNow + IntegrityChecks * IntegrityCheckSeconds;
    if (next->isLocal)
    {
        mIntegrityChecksLeft = 0;
        mProxies.Clear();
    }
    else
    {
        mIntegrityChecksLeft = IntegrityChecks;
        mLastIntegrityCheck = mNow - IntegrityCheckSeconds;
    }
    return next;
}

/// A peer that has just joined may reach the next host only after it has chosen one, perhaps itself, and is
/// then alone with its choice.
bool Session::IsBetterHostThere() const
{
    const Peer* host = FindHost();
    return mNow < mChoiceEnd && host && std::any_of(mPeers.begin(), mPeers.end(), [&](const auto& peer) {
               return peer->id < host->id && !peer->isMarkedForDeath && !peer->isPending &&
                      peer->HasOpenRoute();
           });
}

/// Tells a new host who is there, so that both agree again.
void Session::SendIntegrityCheck(Peer& host)
{
    // The new host knows nothing of peers that the old one was just letting in, or tells us of them again.
    std::erase_if(mPeers, [](const auto& peer) {
        return peer->isPending && !peer->isMarkedForDeath && !peer->isLocal;
    });
    SessionMessage::IntegrityCheckMessage message;
    for (const auto& peer : mPeers)
    {
        if (!peer->isMarkedForDeath)
        {
            message.peers.push_back(peer->id);
        }
    }
    host.Send(MakePayload(message), SendMode::ReliableSequenced);
}

/// The peer that we took for the next host knows by now that it is.
void Session::HearFromHost()
{
    mIntegrityChecksLeft = 0;
    mChoiceEnd = 0;
}

void Session::On(Peer& sender, SessionMessage::IntegrityCheckMessage& message)
{
    if (!mLocalPeer->isHost)
    {
        // The sender noticed before us that the old host is gone. Our first message as host ends its checks,
        // so this one may have been its last.
        sender.earlyCheck = message;
        TraceBounded("Session::ProcessPeerMessages ignoring INTEGRITYCHECK from peer %u, because we're not "
                     "the host (hostPeerID=%u)",
                     sender.id, GetHostPeerID());
        return;
    }
    for (const PeerId id : message.peers)
    {
        const Peer* peer = FindPeer(id);
        if (!peer || peer->isMarkedForDeath)
        {
            sender.Send(
                MakeRemoval({SessionOperationInfo::Session, "Session - INTEGRITYCHECK - Dropped PeerID"}, id),
                SendMode::ReliableSequenced);
        }
        else if (peer->isPending)
        {
            TraceBounded("Session - Got integrity check, hiding pending peer %u", id);
        }
    }
    for (const auto& peer : mPeers)
    {
        const bool isListed = std::ranges::count(message.peers, peer->id) != 0;
        if (peer->isPending)
        {
            TraceBounded(
                "Session - Got integrity check, hiding pending peer %u, remote side known status = %d",
                peer->id, isListed);
        }
        else if (!isListed && !peer->isMarkedForDeath)
        {
            TraceBounded(
                "Session - local peer %u has peer: %u, sender peer: %u doesnt, tell sender to add this peer",
                mLocalPeer->id, peer->id, sender.id);
            SendAddPeer(sender, *peer);
        }
    }
}

}
