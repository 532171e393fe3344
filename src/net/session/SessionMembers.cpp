#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/core/Lock.h"
#include "net/session/Session.h"

// What the peers of a session tell each other, how they leave, and who is the host after the host.

namespace Net
{

static constexpr std::int64_t NudgeSeconds = 2;
static constexpr std::int64_t IntegrityCheckSeconds = 2;
static constexpr int IntegrityChecks = 12;

static SessionPeerDescriptor Describe(const Peer& peer)
{
    return {peer.id, peer.isLocal, peer.isHost};
}

static PeerPayload MakeRemoval(const SessionOperationInfo& reason, PeerId peer)
{
    return MakePayload(
        SessionMessage::RemovePeerMessage{static_cast<std::uint32_t>(reason.code), reason.text, peer});
}

// Game data

bool Session::SendData(SendMode mode, PeerId target, std::uint32_t channel,
                       std::span<const std::uint8_t> data)
{
    ScopedLock lock;
    if (!mLocalPeer || mLocalPeer->isMarkedForDeath)
    {
        dbTimeStampedTracefAux("Session::SendData local peer is missing, not sending");
        return false;
    }
    std::vector<Peer*> targets;
    for (const auto& peer : mPeers)
    {
        if ((target == 0 ? !peer->isLocal : peer->id == target) && !peer->isPending &&
            !peer->isMarkedForDeath)
        {
            targets.push_back(peer.get());
        }
    }
    if (target == 0)
    {
        mLastSentToAll = GetSteadySeconds();
    }
    else if (targets.empty())
    {
        dbTimeStampedTracefAux("Session::SendData - Send PeerID %u, peer does not exist, skipping send.",
                               target);
    }

    // Through the host everybody gets the same copy, the host included.
    auto proxyTargets = static_cast<std::size_t>(std::count_if(
        targets.begin(), targets.end(), [](const Peer* peer) { return !peer->HasOpenRoute(); }));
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
    if (mLocalPeer->id != 0)
    {
        mEvents.push_back(
            GameDataReceivedEvent{Describe(sender), std::move(message.payload), message.channel});
    }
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
        mProxies.Clear();
        return;
    }
    mProxies.Keep([this](const ProxyList::Entry& entry) {
        const Peer* target = FindPeer(entry.target);
        return target && !target->isMarkedForDeath;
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
    // To the host everybody speaks for himself. The others hear only the host speak for somebody else.
    const std::size_t headersSize = message.targets.size() * PeerHeader::Size;
    Peer* source = FindPeer(message.source);
    if (message.relay.size() < headersSize || !source || source->isHost ||
        (mLocalPeer->isHost ? source != &sender : !sender.isHost))
    {
        dbTimeStampedTracefAux(
            "Session::ProcessPeerMessages dropping PROXY message from peerID %u via peerID %u",
            message.source, sender.id);
        return;
    }
    const std::span<const std::uint8_t> relay = message.relay;
    for (std::size_t i = 0; i < message.targets.size(); ++i)
    {
        const std::span<const std::uint8_t> header = relay.subspan(i * PeerHeader::Size, PeerHeader::Size);
        ByteVector packet(header.begin(), header.end());
        packet.insert(packet.end(), relay.begin() + static_cast<std::ptrdiff_t>(headersSize), relay.end());
        if (message.targets[i] == mLocalPeer->id)
        {
            source->ProcessIncomingPacket(packet);
        }
        else if (mLocalPeer->isHost)
        {
            PassOn(*source, message.targets[i], packet);
        }
    }
}

void Session::PassOn(const Peer& source, PeerId target, std::span<const std::uint8_t> packet)
{
    Peer* receiver = FindPeer(target);
    ByteVector message;
    if (receiver &&
        SessionMessage::Write(
            SessionMessage::ProxyMessage{source.id, {target}, {packet.begin(), packet.end()}}, message))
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
void Session::Bury(Peer& peer, const SessionOperationInfo& reason)
{
    if (!peer.isMarkedForDeath)
    {
        peer.isMarkedForDeath = true;
        mEvents.push_back(PeerDisconnectionEvent{reason, Describe(peer), peer.customData});
        dbTimeStampedTracefAux("Session is marking PeerID %u for death: %d, %s", peer.id, reason.code,
                               reason.text);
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
        message.reason = static_cast<std::uint32_t>(reason.code);
        message.reasonText = reason.text;
        message.peer = mLocalPeer->id;
        host->Send(MakePayload(message), SendMode::ReliableSequenced);
    }
    mTransport.Flush();
    for (const auto& peer : mPeers)
    {
        if (!peer->isLocal && !peer->isPending)
        {
            Bury(*peer, {SessionOperationInfo::Session, "SessionOperationInfo::SESSION"});
        }
    }
    Bury(*mLocalPeer, reason);
}

bool Session::KickOut(PeerId id, const SessionOperationInfo& reason)
{
    ScopedLock lock;
    Peer* peer = FindPeer(id);
    if (!mLocalPeer || !mLocalPeer->isHost || !peer || peer->isLocal)
    {
        dbTimeStampedTracefAux("Session::KickOut unable to kick peer %u", id);
        return false;
    }
    SendToMembers(MakeRemoval(reason, id));
    Bury(*peer, reason);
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
                Bury(*peer, {SessionOperationInfo::Session, "SessionOperationInfo::SESSION"});
            }
        }
    }
    Bury(*removed, {static_cast<int>(message.reason), std::move(message.reasonText)});
}

void Session::On(Peer& sender, SessionMessage::DropoutPeerMessage& message)
{
    if (sender.isHost || message.peer != sender.id)
    {
        dbTimeStampedTracefAux(
            "Session::ProcessPeerMessages, Peer %u sent a dropout message for Peer %u, ignoring", sender.id,
            message.peer);
        return;
    }
    const SessionOperationInfo reason{SessionOperationInfo::Session, "Dropout"};
    Bury(sender, reason);
    SendToMembers(MakeRemoval(reason, sender.id));
}

// Who is there, and who is the host

/// Whoever is silent for long says something now and then: a peer that has closed our channel answers that.
bool Session::IsNudgeDue()
{
    const bool isDue = mNow - mLastSentToAll >= NudgeSeconds;
    if (isDue)
    {
        mLastSentToAll = mNow;
    }
    return isDue;
}

void Session::UpdateHost()
{
    const bool isNudging = IsNudgeDue();
    for (const auto& peer : mPeers)
    {
        if (peer->isLocal || peer->isPending || peer->isMarkedForDeath)
        {
            continue;
        }
        if (!peer->HasUsableRoute())
        {
            const SessionOperationInfo reason{SessionOperationInfo::Session, "No longer connected to host"};
            Bury(*peer, reason);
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
        Bury(*lost, {SessionOperationInfo::Session, "Lost connection"});
    }
    if (IsNudgeDue())
    {
        host->SendNudge();
    }
    if (mIntegrityChecksLeft != 0 && !host->isMarkedForDeath &&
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
        if (peer.get() != previous && !peer->isMarkedForDeath && !peer->isPending && peer->HasUsableRoute() &&
            (!next || peer->id < next->id))
        {
            next = peer.get();
        }
    }
    if (!next)
    {
        next = mLocalPeer;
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

/// Who has just joined may get its line to the next host only after it has chosen one, perhaps itself, and is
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

/// The peer that we took for the next host knows by now that it is. What it said may have nothing to do with
/// our checks, which it ignored until then: it must hear one more.
void Session::HearFromHost()
{
    mIntegrityChecksLeft = std::min(mIntegrityChecksLeft, 1);
    mChoiceEnd = 0;
}

void Session::On(Peer& sender, SessionMessage::IntegrityCheckMessage& message)
{
    if (!mLocalPeer->isHost)
    {
        return; // the sender noticed before us that the old host is gone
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
    }
    for (const auto& peer : mPeers)
    {
        if (std::find(message.peers.begin(), message.peers.end(), peer->id) == message.peers.end() &&
            !peer->isMarkedForDeath && !peer->isPending)
        {
            SendAddPeer(sender, *peer);
        }
    }
}

}
