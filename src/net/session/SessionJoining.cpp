#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/session/Compression.h"
#include "net/session/Session.h"

// How a peer joins: it sends a request to the addresses of the host, which gives it an id and asks the
// feature whether to admit it. Then the host sends it its own id, the host's and those of the other members,
// and tells the members of it. Every two peers send route checks to all addresses that they know of each
// other: one that arrives opens a route. Until then the host passes on what they say.

namespace Net
{

namespace
{
constexpr size_t MaxAddresses = 16;
constexpr int MaxApplicants = 16;       // at once; others ask again by themselves
constexpr size_t MaxAddressChecks = 48; // each is a datagram a second to wherever a peer says
constexpr int MaxRouteChecks = 3;       // in answer to each other
constexpr int64_t AddressCheckSeconds = 11;
}

/// Each address ends with its semicolon.
std::vector<Address> Session::ParseAddressList(const std::string& list)
{
    std::vector<Address> addresses;
    size_t start = 0, end;
    for (size_t i = 0; i < MaxAddresses && (end = list.find(';', start)) != std::string::npos; ++i)
    {
        const Address address = Address::Parse(std::string_view(list).substr(start, end + 1 - start));
        if (address.IsValid())
        {
            addresses.push_back(address);
        }
        start = end + 1;
    }
    return addresses;
}

void Session::AskToJoin()
{
    Peer& host = *mPeers.emplace_back(std::make_unique<Peer>(mTransport));
    host.isHost = true;
    for (const Address& address : mHostAddresses)
    {
        host.AllocateRoute(address);
    }
    host.Send(MakePayload(SessionMessage::RequestJoinMessage{mLocalPeer->addressList, mLocalPeer->customData,
                                                             mSessionId}),
              SendMode::Reliable);
    mLastJoinRequest = mNow;
}

void Session::OnUnroutedPacket(const Address& from, Transport::ChannelId remoteId,
                               std::span<const uint8_t> message)
{
    mBroadcastListener.OnUnroutedPacket(from, message);
    ProcessNewIncoming(from, remoteId, message);
}

/// Handles the first message of a machine to which there is no route yet.
void Session::ProcessNewIncoming(const Address& from, Transport::ChannelId remoteId,
                                 std::span<const uint8_t> message)
{
    constexpr int Unfit =
        PeerHeader::Sequenced | PeerHeader::Reserved | PeerHeader::AckOnly | PeerHeader::Segment;
    PeerHeader header;
    if (!mLocalPeer || mLocalPeer->isMarkedForDeath || mHasConnectEnded || !header.Read(message))
    {
        return;
    }
    if (header.flags & Unfit)
    {
        TraceBounded("Peer::ProcessNewIncoming ignoring unhandleable introduction message, flagBits = %u",
                     header.flags);
        return;
    }
    ByteVector payload(message.begin() + PeerHeader::Size, message.end());
    if (header.flags & PeerHeader::Compressed && !DecompressPayload(payload))
    {
        return;
    }
    const SessionMessage::Type type = SessionMessage::PeekType(payload);
    SessionMessage::RequestJoinMessage request;
    SessionMessage::RouteCheckMessage check;
    if (type == SessionMessage::Type::RequestJoin && SessionMessage::Read(request, payload))
    {
        OnRequestJoin(from, remoteId, request);
    }
    else if (type == SessionMessage::Type::RouteCheck && SessionMessage::Read(check, payload))
    {
        OnRouteCheck(from, remoteId, check);
    }
}

/// A request is repeated until it is answered, so it is safe to ignore one.
bool Session::MayApply(const Address& from, uint64_t sessionId)
{
    if (!mLocalPeer->isHost)
    {
        TraceBounded("Session::ProcessPeerIntroductionMessages ignoring Join request from %s, "
                     "RequestJoinMessage, we're not the host.",
                     from.ToString());
        return false;
    }
    if (sessionId != mSessionId && !(sessionId == AnySession && mIsVisible))
    {
        TraceBounded("Session - rcv'd Join request from %s to sid %llX, didnt match our sid %llX",
                     from.ToString(), sessionId, mSessionId);
        return false;
    }
    const auto user = std::ranges::find_if(mPeers, [&](const auto& peer) { return peer->HasRoute(from); });
    if (user != mPeers.end())
    {
        TraceBounded((*user)->isPending
                         ? "Session - rcv'd Join request - address %s in use by pending peer (ignoring)"
                         : "Session - rcv'd Join request - address %s in use by existing peer (ignoring)",
                     from.ToString());
        return false;
    }
    TraceBounded("Session - rcv'd Join request - address %s not currently in use", from.ToString());
    return std::ranges::count_if(mPeers, [](const auto& peer) { return peer->isApplicant; }) < MaxApplicants;
}

void Session::OnRequestJoin(const Address& from, Transport::ChannelId remoteId,
                            SessionMessage::RequestJoinMessage& request)
{
    if (remoteId == 0 || !MayApply(from, request.sessionId))
    {
        return;
    }
    const PeerId id = GetNextPeerID();
    if (id == 0)
    {
        return;
    }
    Peer& peer = *mPeers.emplace_back(std::make_unique<Peer>(mTransport));
    peer.id = id;
    AcceptRoute(peer, from, remoteId);
    if (!peer.HasOpenRoute())
    {
        mPeers.pop_back(); // the transport has no channel left
        return;
    }
    peer.isApplicant = true;
    peer.customData = std::move(request.customData);
    // Behind a router a peer can't know its public address, but we see it.
    peer.addressList = from.ToString();
    for (const Address& address : ParseAddressList(request.addressList))
    {
        if (address != from)
        {
            peer.addressList += address.ToString();
        }
    }
    dbTimeStampedTracefAux("Session - generating NewPeerAcceptedEventEx for peer %u@%s", id, from.ToString());
    mEvents.push_back(NewPeerAcceptedEventEx{{id, false, false}, peer.customData});
}

void Session::OnRouteCheck(const Address& from, Transport::ChannelId remoteId,
                           const SessionMessage::RouteCheckMessage& check)
{
    if (check.sessionId != mSessionId)
    {
        TraceBounded(
            "Session::ProcessPeerIntroductionMessages - ignoring RouteCheck for SID=%llX, my SID=%llX",
            check.sessionId, mSessionId);
        return;
    }
    Peer* peer = FindPeer(check.peer);
    if (!peer || peer->isLocal || !IsKnownMachine(*peer, from))
    {
        TraceBounded(
            "Session::ProcessPeerIntroductionMessages ignoring RouteCheck for non-existent Peer %u @ %s",
            check.peer, from.ToString());
        return;
    }
    TraceBounded("Session::PeerIntroduction - Got routecheck for existing Peer %u, from address %s", peer->id,
                 from.ToString());
    AcceptRoute(*peer, from, remoteId);
    const int count = check.count + 1;
    if (count > MaxRouteChecks)
    {
        TraceBounded("Session::ProcessPeerIntroductionMessages ignoring RouteCheck response #%hu to Peer %u "
                     "@ %s (relay limit reached)",
                     count, peer->id, from.ToString());
        return;
    }
    TraceBounded("Session::ProcessPeerIntroductionMessages sending RouteCheck response #%hu to Peer %u @ %s",
                 count, peer->id, from.ToString());
    peer->Send(MakePayload(MakeRouteCheck(count), false), SendMode::Reliable);
}

/// Strangers and members alike could claim to be any peer. A real one calls from an address that the host
/// named for it and that no other peer has. A router changes addresses: as long as there is no line to the
/// peer, another port of a named machine will do, or of the router behind which the host sits.
bool Session::IsKnownMachine(const Peer& peer, const Address& from) const
{
    if (peer.HasRoute(from))
    {
        return true;
    }
    if (std::ranges::any_of(mPeers, [&](const auto& other) { return other->HasRoute(from); }))
    {
        return false;
    }
    const std::vector<Address> named = ParseAddressList(peer.addressList);
    if (std::ranges::count(named, from) != 0)
    {
        return true;
    }
    const Peer* host = FindHost();
    return !peer.isHost && !peer.HasOpenRoute() &&
           (std::ranges::count(named, from.ip, &Address::ip) != 0 || (host && host->HasOpenRouteTo(from.ip)));
}

void Session::AcceptRoute(Peer& peer, const Address& address, Transport::ChannelId remoteId)
{
    peer.AcceptRoute(address, remoteId);
    CheckAddressSuccess(address);
}

void Session::CheckAddressSuccess(const Address& address)
{
    if (std::erase_if(mAddressChecks, [&](const AddressCheck& check) { return check.address == address; }) !=
        0)
    {
        dbTimeStampedTracefAux("Session::CheckAddressSuccess - peer located at address %s",
                               address.ToString());
    }
}

/// Asks the feature about a peer. False when the event doesn't concern it.
bool Session::Admit(const NewPeerAcceptedEventEx& event)
{
    SessionOperationInfo refusal;
    const bool isAccepted = !mCallback || mCallback->ValidateCustomData(event.customData, refusal);
    Peer* peer = FindPeer(event.peer.id);
    if (!peer || !mLocalPeer)
    {
        dbTimeStampedTracefAux("Session::GetEvent could not find Peer %u in pending peer list, why?",
                               event.peer.id);
        return false;
    }
    if (mLocalPeer->isHost)
    {
        if (!isAccepted)
        {
            dbTimeStampedTracefAux("Session denying join, reason %d reasonDebug %s", refusal.code,
                                   refusal.text);
            peer->Send(MakePayload(SessionMessage::RequestJoinResponseMessage{
                           event.customData, uint32_t(refusal.code), refusal.text}),
                       SendMode::Unreliable);
            DestroyPeer(peer);
            return false;
        }
        dbTimeStampedTracefAux("Host accepted Peer %u into the match at address list=%s, routes=%s", peer->id,
                               peer->addressList, peer->GetAddressList());
        if (!peer->isMarkedForDeath)
        {
            Introduce(*peer);
            CheckAddresses(peer->addressList, peer->id); // not for an applicant, which may be any stranger
        }
        peer->isPending = peer->isApplicant = false;
        return true;
    }
    if (!isAccepted)
    {
        return false;
    }
    dbTimeStampedTracefAux("Client accepted Peer %u into the match at address list = %s, routes = %s",
                           peer->id, peer->addressList, peer->GetAddressList());
    peer->isPending = false;
    if (!peer->isLocal)
    {
        peer->Send(MakePayload(MakeRouteCheck(0), false), SendMode::Reliable);
        return true;
    }
    dbTimeStampedTracefAux("Session::GetEvent - probing service provided NAT'd routes");
    for (const std::string& text : mNatAddresses)
    {
        CheckAddresses(text, peer->id);
    }
    return true;
}

/// Tells the others of the newcomer, and the newcomer of itself and the others.
void Session::Introduce(Peer& newcomer)
{
    if (newcomer.isLocal)
    {
        return;
    }
    SendAddPeer(newcomer, newcomer);
    for (const auto& other : mPeers)
    {
        if (!other->isPending && !other->isMarkedForDeath)
        {
            SendAddPeer(newcomer, *other);
            if (!other->isLocal)
            {
                SendAddPeer(*other, newcomer);
            }
        }
    }
}

void Session::SendAddPeer(Peer& receiver, const Peer& about) const
{
    SessionMessage::AddPeerMessage message;
    message.addressList = about.addressList;
    message.customData = about.customData;
    message.peer = about.id;
    message.isHost = about.isHost;
    message.isRecipient = &about == &receiver;
    receiver.Send(MakePayload(message), SendMode::ReliableSequenced);
}

void Session::On(Peer& sender, SessionMessage::AddPeerMessage& message)
{
    if (!sender.isHost || message.peer == 0)
    {
        return;
    }
    HearFromHost();
    if (FindPeer(message.peer))
    {
        dbTimeStampedTracefAux(
            "Session::PollTransportEvents AddPeerMessage ignored, peer %u already in m_peers", message.peer);
        return;
    }
    // A joining machine has two peers without an id: itself and the host.
    const auto found = std::find_if(mPeers.begin(), mPeers.end(), [&](const auto& peer) {
        return peer->id == 0 && ((peer->isHost && message.isHost) || (peer->isLocal && message.isRecipient));
    });
    Peer& peer = found != mPeers.end() ? **found : *mPeers.emplace_back(std::make_unique<Peer>(mTransport));
    peer.id = message.peer;
    peer.customData = std::move(message.customData);
    peer.addressList = std::move(message.addressList);
    if (peer.isLocal || peer.isHost)
    {
        dbTimeStampedTracefAux(peer.isLocal ? "Session::PollTransportEvents AddPeerMessage from peer %u "
                                              "recv'd for existing pending peer %u, the local peer"
                                            : "Session::PollTransportEvents AddPeerMessage from peer %u "
                                              "recv'd for existing pending peer %u, the host",
                               sender.id, peer.id);
    }
    else
    {
        dbTimeStampedTracefAux("Session::PollTransportEvents AddPeerMessage from peer %u recv'd for unknown "
                               "peer at address list %s",
                               sender.id, peer.addressList);
        CheckAddresses(peer.addressList, peer.id);
    }
    if (peer.id >= mLastPeerId)
    {
        mLastPeerId = peer.id;
        dbTimeStampedTracefAux("Session - highest peerID now : %d", mLastPeerId);
    }
    mEvents.push_back(NewPeerAcceptedEventEx{{peer.id, peer.isLocal, peer.isHost}, peer.customData});
}

void Session::On(Peer& sender, SessionMessage::RequestJoinResponseMessage& message)
{
    if (sender.isHost && mState == State::Connecting && mPeers.size() == 2 &&
        message.customData == mLocalPeer->customData)
    {
        mEvents.push_back(ConnectionEvent{{int(message.reason), std::move(message.reasonText)}});
        mHasConnectEnded = true;
    }
}

SessionMessage::RouteCheckMessage Session::MakeRouteCheck(int count) const
{
    return {mSessionId, mLocalPeer->id, uint16_t(count)};
}

/// Route checks go there once a second until one is answered or time is up.
void Session::CheckAddresses(const std::string& list, PeerId peer)
{
    const Peer* known = FindPeer(peer);
    for (const Address& address : ParseAddressList(list))
    {
        if (mAddressChecks.size() < MaxAddressChecks && !(known && known->HasRoute(address)))
        {
            mAddressChecks.push_back({address, GetSteadySeconds(), peer});
            dbTimeStampedTracefAux("Session::CheckAddress - initiating address check for %s",
                                   address.ToString());
        }
    }
}

void Session::ProcessCheckAddressList()
{
    if (!mLocalPeer || mLocalPeer->id == 0 || mNow == mLastAddressCheck || mAddressChecks.empty())
    {
        return;
    }
    mLastAddressCheck = mNow;
    ByteVector packet;
    PeerHeader().Write(packet);
    SessionMessage::Write(MakeRouteCheck(0), packet);
    for (const AddressCheck& check : mAddressChecks)
    {
        dbTimeStampedTracefAux("Session::ProcessCheckAddressList - sending address check to %s",
                               check.address.ToString());
        mTransport.SendToAddress(check.address, packet);
        if (mNow - check.start >= AddressCheckSeconds)
        {
            dbTimeStampedTracefAux("Session::ProcessCheckAddressList - address %s timed out",
                                   check.address.ToString());
        }
    }
    std::erase_if(mAddressChecks,
                  [this](const AddressCheck& check) { return mNow - check.start >= AddressCheckSeconds; });
}

}
