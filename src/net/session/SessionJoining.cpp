#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/session/Compression.h"
#include "net/session/Session.h"

// How a peer joins: it sends a request to the addresses of the host, who gives it an id and asks the feature
// whether it may come in. Then the host tells it who it is itself, who the host is and who else is there, and
// tells the others of it. Every two peers send route checks to all addresses that they know of each other:
// one that arrives opens a route. Until then the host passes on what they say.

namespace Net
{

static constexpr std::size_t MaxAddresses = 16;
static constexpr int MaxApplicants = 16; // at once; others ask again by themselves
static constexpr int MaxRouteChecks = 3; // in answer to each other
static constexpr std::int64_t AddressCheckSeconds = 11;

/// Each address ends with its semicolon.
std::vector<Address> Session::ParseAddressList(const std::string& list)
{
    std::vector<Address> addresses;
    std::size_t start = 0, end;
    for (std::size_t i = 0; i < MaxAddresses && (end = list.find(';', start)) != std::string::npos; ++i)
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

void Session::OnUnroutedPacket(const Address& from, Transport::ChannelId remoteId,
                               std::span<const std::uint8_t> message)
{
    mBroadcastListener.OnUnroutedPacket(from, message);

    constexpr int Unfit =
        PeerHeader::Sequenced | PeerHeader::Reserved | PeerHeader::AckOnly | PeerHeader::Segment;
    PeerHeader header;
    if (!mLocalPeer || mLocalPeer->isMarkedForDeath || mHasConnectEnded || !header.Read(message) ||
        header.flags & Unfit)
    {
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

void Session::OnRequestJoin(const Address& from, Transport::ChannelId remoteId,
                            SessionMessage::RequestJoinMessage& request)
{
    // A request is repeated until it is answered: what is passed over now comes again.
    if (!mLocalPeer->isHost || request.sessionId != mSessionId || remoteId == 0 ||
        std::any_of(mPeers.begin(), mPeers.end(), [&](const auto& peer) { return peer->HasRoute(from); }) ||
        std::count_if(mPeers.begin(), mPeers.end(), [](const auto& peer) { return peer->isApplicant; }) >=
            MaxApplicants)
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
    // Behind a router it can't know the address under which others see it, but we do.
    peer.addressList = from.ToString();
    for (const Address& address : ParseAddressList(request.addressList))
    {
        if (address != from)
        {
            peer.addressList += address.ToString();
            CheckAddress(address);
        }
    }
    dbTimeStampedTracefAux("Session - generating NewPeerAcceptedEventEx for peer %u@%s", id, from.ToString());
    mEvents.push_back(NewPeerAcceptedEventEx{{id, false, false}, peer.customData});
}

void Session::OnRouteCheck(const Address& from, Transport::ChannelId remoteId,
                           const SessionMessage::RouteCheckMessage& check)
{
    Peer* peer = FindPeer(check.peer);
    if (check.sessionId != mSessionId || !peer || peer->isLocal || !IsKnownMachine(*peer, from))
    {
        return;
    }
    AcceptRoute(*peer, from, remoteId);
    if (check.count < MaxRouteChecks)
    {
        peer->Send(MakePayload(MakeRouteCheck(check.count + 1), false), SendMode::Reliable);
    }
}

/// A stranger could claim to be any peer. A real one calls from a machine that it or the host has named, or
/// through the router of another peer.
bool Session::IsKnownMachine(const Peer& peer, const Address& from) const
{
    const std::vector<Address> named = ParseAddressList(peer.addressList);
    return std::any_of(named.begin(), named.end(),
                       [&](const Address& address) { return address.ip == from.ip; }) ||
           std::any_of(mPeers.begin(), mPeers.end(), [&](const auto& other) {
               return !other->isApplicant && other->HasOpenRouteTo(from.ip);
           });
}

void Session::AcceptRoute(Peer& peer, const Address& address, Transport::ChannelId remoteId)
{
    peer.AcceptRoute(address, remoteId);
    std::erase_if(mAddressChecks, [&](const AddressCheck& check) { return check.address == address; });
}

/// Asks the feature about a peer. False when the event doesn't concern it.
bool Session::Admit(const NewPeerAcceptedEventEx& event)
{
    SessionOperationInfo refusal;
    const bool isAccepted = !mCallback || mCallback->ValidateCustomData(event.customData, refusal);
    Peer* peer = FindPeer(event.peer.id);
    if (!peer || !mLocalPeer)
    {
        return false; // gone in the meantime
    }
    if (mLocalPeer->isHost)
    {
        if (!isAccepted)
        {
            dbTimeStampedTracefAux("Session denying join, reason %d reasonDebug %s", refusal.code,
                                   refusal.text);
            peer->Send(MakePayload(SessionMessage::RequestJoinResponseMessage{
                           event.customData, static_cast<std::uint32_t>(refusal.code), refusal.text}),
                       SendMode::Unreliable);
            DestroyPeer(peer);
            return false;
        }
        dbTimeStampedTracefAux("Host accepted Peer %u into the match at address list=%s, routes=%s", peer->id,
                               peer->addressList, peer->GetRouteAddresses());
        if (!peer->isMarkedForDeath)
        {
            Introduce(*peer);
        }
        peer->isPending = peer->isApplicant = false;
        return true;
    }
    if (!isAccepted)
    {
        return false;
    }
    dbTimeStampedTracefAux("Client accepted Peer %u into the match at address list = %s, routes = %s",
                           peer->id, peer->addressList, peer->GetRouteAddresses());
    peer->isPending = false;
    if (!peer->isLocal)
    {
        peer->Send(MakePayload(MakeRouteCheck(0), false), SendMode::Reliable);
        return true;
    }
    for (const std::string& text : mPublicAddresses)
    {
        for (const Address& address : ParseAddressList(text))
        {
            CheckAddress(address);
        }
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
    dbTimeStampedTracefAux(
        "Session::PollTransportEvents AddPeerMessage recv'd for peer %u at address list %s", peer.id,
        peer.addressList);
    if (!peer.isLocal && !peer.isHost)
    {
        for (const Address& address : ParseAddressList(peer.addressList))
        {
            CheckAddress(address);
        }
    }
    mLastPeerId = std::max(mLastPeerId, peer.id);
    mEvents.push_back(NewPeerAcceptedEventEx{{peer.id, peer.isLocal, peer.isHost}, peer.customData});
}

void Session::On(Peer& sender, SessionMessage::RequestJoinResponseMessage& message)
{
    if (sender.isHost && mState == State::Connecting && mPeers.size() == 2 &&
        message.customData == mLocalPeer->customData)
    {
        mEvents.push_back(ConnectionEvent{{static_cast<int>(message.reason), std::move(message.reasonText)}});
        mHasConnectEnded = true;
    }
}

SessionMessage::RouteCheckMessage Session::MakeRouteCheck(int count) const
{
    return {mSessionId, mLocalPeer->id, static_cast<std::uint16_t>(count)};
}

/// Route checks go there once a second until one is answered or time is up.
void Session::CheckAddress(const Address& address)
{
    mAddressChecks.push_back({address, GetSteadySeconds()});
    dbTimeStampedTracefAux("Session::CheckAddress - initiating address check for %s", address.ToString());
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
        mTransport.SendToAddress(check.address, packet);
    }
    std::erase_if(mAddressChecks,
                  [this](const AddressCheck& check) { return mNow - check.start >= AddressCheckSeconds; });
}

}
