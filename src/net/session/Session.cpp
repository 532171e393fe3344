#include "net/session/Session.h"

#include <algorithm>
#include <utility>

#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "net/core/Clock.h"
#include "net/core/Lock.h"
#include "net/session/SessionManager.h"

namespace Net
{

namespace
{
constexpr int64_t ConnectSeconds = 10;
constexpr int64_t StatisticsSeconds = 60;
constexpr ptrdiff_t MaxFoundEvents = 64; // that wait to be taken

// The others give up a machine that says nothing for 12 seconds. They count whole ones, and the last message
// may have been older than the absence.
constexpr int64_t AbsenceSeconds = 10;

constexpr int64_t LongAbsenceSeconds = 13; // from then on they have given it up for certain

constexpr int64_t OldNewsSeconds = 2; // after an absence: what comes then may have been sent during it

/// They pass also while the machine sleeps.
int64_t GetBootSeconds()
{
    return Plat::Time::GetClock().BootMicroseconds() / 1'000'000;
}
}

Session::Session(SessionManager& manager, ConnectionCallback* callback)
    : mManager(manager), mTransport(manager.GetTransport()), mCallback(callback),
      mBroadcastListener(mTransport, manager.GetSeekTimer()), mLastTick(GetBootSeconds())
{
    dbTimeStampedTracefAux("Session::Initialize - info, initializing session object, using threads.");
    ScopedLock lock;
    mManager.RegisterSession(*this);
    mTransport.AddUnroutedListener(*this);
}

Session::~Session()
{
    ScopedLock lock;
    mTransport.RemoveUnroutedListener(*this);
    mManager.UnregisterSession(*this);
    mPeers.clear();
}

void Session::Clear()
{
    mState = State::Disconnected;
    mSessionId = 0;
    mIsVisible = false;
    mSessionData.clear();
    mNatAddresses.clear();
    mLocalPeer = nullptr;
    mPeers.clear();
    mLastPeerId = 0;
    mEvents.clear();
    mProxies.Clear();
    mAddressChecks.clear();
    mHasConnectEnded = false;
    mIntegrityChecksLeft = 0;
    mChoiceEnd = 0;
    mReturn.reset();
    mNow = GetSteadySeconds();
    mLastStatistics = mNow - StatisticsSeconds - 1; // the first report comes at once
    mLastSentToAll = mNow;
    SessionMessage::ResetMessageCounts();
}

void Session::Reset(const SessionOperationInfo& reason)
{
    dbTimeStampedTracefAux("Session::Reset with reason %d and %s", reason.code, reason.text);
    ScopedLock lock;
    Clear();
}

bool Session::MayTrace()
{
    constexpr int MaxTracesInASecond = 50;
    if (std::exchange(mLastTrace, mNow) != mNow)
    {
        mTracesThisSecond = 0;
    }
    return ++mTracesThisSecond <= MaxTracesInASecond;
}

Peer& Session::AddLocalPeer(ByteVector customData)
{
    mLocalPeer = mPeers.emplace_back(std::make_unique<Peer>(mTransport)).get();
    mLocalPeer->isLocal = true;
    mLocalPeer->customData = std::move(customData);
    mLocalPeer->AllocateLocalRoute();
    mLocalPeer->addressList = mLocalPeer->GetAddressList();
    return *mLocalPeer;
}

bool Session::Host(uint64_t sessionId, const std::string& hostUrl, ByteVector customData)
{
    ScopedLock lock;
    if (mLocalPeer)
    {
        dbTimeStampedTracefAux("Session::Host failed, not in a disconnected state");
        return false;
    }
    Clear();
    if (!hostUrl.empty())
    {
        dbTimeStampedTracefAux("Host(%s) - platform returned failure", hostUrl);
        return false;
    }
    mState = State::Connecting;
    mSessionId = sessionId;
    Peer& local = AddLocalPeer(std::move(customData));
    local.isHost = true;
    local.id = GetNextPeerID();
    dbTimeStampedTracefAux("Session::Host sid = %llX, hostURL = %s, local addresses = %s", sessionId, hostUrl,
                           local.addressList);
    mEvents.push_back(NewPeerAcceptedEventEx{{local.id, true, true}, local.customData});
    return true;
}

bool Session::Connect(uint64_t sessionId, const std::string& hostUrl, std::vector<std::string> natAddresses,
                      ByteVector customData)
{
    ScopedLock lock;
    if (mLocalPeer)
    {
        dbTimeStampedTracefAux("Session::Connect failed, not in a disconnected state");
        return false;
    }
    Clear();
    mHostAddresses = ParseAddressList(hostUrl);
    if (mHostAddresses.empty())
    {
        dbTimeStampedTracefAux("Session::Connect to %s failed", hostUrl);
        return false;
    }
    mState = State::Connecting;
    mSessionId = sessionId;
    mNatAddresses = std::move(natAddresses);
    mConnectStart = mNow;
    const Peer& local = AddLocalPeer(std::move(customData));
    dbTimeStampedTracefAux("Session::Connect sid = %llX, hostURL = %s, local addresses = %s", sessionId,
                           hostUrl, local.addressList);
    AskToJoin();
    return true;
}

Peer* Session::FindPeer(PeerId id) const
{
    const auto found =
        std::find_if(mPeers.begin(), mPeers.end(), [id](const auto& peer) { return peer->id == id; });
    return found == mPeers.end() || id == 0 ? nullptr : found->get();
}

Peer* Session::FindHost() const
{
    const auto found =
        std::find_if(mPeers.begin(), mPeers.end(), [](const auto& peer) { return peer->isHost; });
    return found == mPeers.end() ? nullptr : found->get();
}

/// 0 when all are taken.
PeerId Session::GetNextPeerID()
{
    PeerId id = mLastPeerId;
    while (++id != mLastPeerId)
    {
        if (id != 0 && !FindPeer(id))
        {
            return mLastPeerId = id;
        }
    }
    dbTimeStampedTracefAux("Session::GetNextPeerID() - out of address space");
    return 0;
}

void Session::DestroyPeer(const Peer* peer)
{
    dbTimeStampedTracefAux("Session::DestroyPeer - deallocating peer %u", peer->id);
    std::erase_if(mAddressChecks, [peer](const AddressCheck& check) { return check.peer == peer->id; });
    if (peer == mLocalPeer)
    {
        mLocalPeer = nullptr;
        mState = State::Disconnected;
    }
    std::erase_if(mPeers, [peer](const auto& candidate) { return candidate.get() == peer; });
}

std::optional<SessionEvent> Session::GetEvent()
{
    ScopedLock lock;
    while (!mEvents.empty())
    {
        SessionEvent event = std::move(mEvents.front());
        mEvents.pop_front();
        if (const auto* newPeer = std::get_if<NewPeerAcceptedEventEx>(&event); newPeer && !Admit(*newPeer))
        {
            continue;
        }
        if (const auto* farewell = std::get_if<PeerDisconnectionEvent>(&event))
        {
            if (const Peer* peer = FindPeer(farewell->peer.id))
            {
                DestroyPeer(peer);
                dbTimeStampedTracefAux("Session::GetEvent DestroyPeer success Peer %u removed",
                                       farewell->peer.id);
            }
            else
            {
                dbTimeStampedTracefAux(
                    "Session::GetEvent DestroyPeer error Peer %u not found, possibly already removed?",
                    farewell->peer.id);
            }
            if (farewell->peer.isLocal)
            {
                mState = State::Disconnected;
                mLocalPeer = nullptr;
                mPeers.clear();
                mEvents.clear();
            }
        }
        return event;
    }
    return std::nullopt;
}

void Session::SetVisible(bool visible)
{
    dbTimeStampedTracefAux("Net::Session::SetVisible - session is set to %s.",
                           visible ? "VISIBLE" : "INVISIBLE");
    ScopedLock lock;
    if (visible && !mIsVisible)
    {
        mBroadcastListener.Announce();
    }
    mIsVisible = visible;
}

bool Session::IsVisible() const
{
    ScopedLock lock;
    return mIsVisible;
}

void Session::SetSessionData(std::span<const uint8_t> data)
{
    ScopedLock lock;
    mSessionData.assign(data.begin(), data.end());
    if (mIsVisible)
    {
        mBroadcastListener.Announce();
    }
}

Session::State Session::GetState()
{
    static constexpr const char* names[] = {"STATE_INVALID", "STATE_DISCONNECTED", "STATE_CONNECTING",
                                            "STATE_CONNECTED"};
    ScopedLock lock;
    if (std::exchange(mReportedState, mState) != mState)
    {
        dbTimeStampedTracefAux("Session::GetState - info, session's state changed to [%d:%s].", int(mState),
                               names[int(mState)]);
    }
    return mState;
}

uint64_t Session::GetSessionID() const
{
    ScopedLock lock;
    return mSessionId;
}

void Session::LearnSessionID(uint64_t sessionId)
{
    ScopedLock lock;
    if (mSessionId == AnySession)
    {
        mSessionId = sessionId;
    }
}

bool Session::IsHost() const
{
    ScopedLock lock;
    return mLocalPeer && mLocalPeer->isHost;
}

PeerId Session::GetHostPeerID() const
{
    ScopedLock lock;
    const Peer* host = FindHost();
    return host ? host->id : 0;
}

PeerId Session::GetLocalPeerID() const
{
    ScopedLock lock;
    return mLocalPeer ? mLocalPeer->id : 0;
}

uint16_t Session::GetPeerPing(PeerId id) const
{
    ScopedLock lock;
    const Peer* peer = FindPeer(id);
    return peer ? peer->GetPing() : 0;
}

bool Session::WasLeftBehind() const
{
    ScopedLock lock;
    // After a short absence this machine may still be in the session. While another one hosts it, who leaves
    // it has really left.
    return mReturn && (mAbsence >= LongAbsenceSeconds || IsHost());
}

void Session::WatchOwnAbsence()
{
    const int64_t now = GetBootSeconds(), absence = now - std::exchange(mLastTick, now);
    if (absence >= AbsenceSeconds)
    {
        mReturn = mNow;
        mAbsence = absence;
    }
    else if (mReturn && std::ranges::any_of(mPeers, [this](const auto& peer) {
                 return !peer->isLocal && peer->lastHeard > *mReturn + OldNewsSeconds;
             }))
    {
        mReturn.reset();
    }
}

void Session::Process()
{
    ScopedLock lock;
    mNow = GetSteadySeconds();
    WatchOwnAbsence();
    if (mLocalPeer && mLocalPeer->isHost)
    {
        static const ByteVector hidden;
        mBroadcastListener.UpdateHost(mSessionId, mIsVisible ? mSessionData : hidden);
    }
    else if (mState != State::Connected)
    {
        mBroadcastListener.UpdateSeeker();
    }
    mTransport.Update();
    PollPeers();
    if (mLocalPeer && !mLocalPeer->isMarkedForDeath)
    {
        if (mState == State::Connecting)
        {
            UpdateConnecting();
        }
        else if (mState == State::Connected)
        {
            UpdateConnected();
        }
    }
}

void Session::PollPeers()
{
    const auto isFoundEvent = [](const SessionEvent& event) {
        return std::holds_alternative<SessionFoundEvent>(event);
    };
    for (SessionFoundEvent& found : mBroadcastListener.TakeFound())
    {
        if (std::count_if(mEvents.begin(), mEvents.end(), isFoundEvent) < MaxFoundEvents)
        {
            mEvents.push_back(std::move(found));
        }
    }
    if (mHasConnectEnded)
    {
        mHasConnectEnded = false;
        mState = State::Disconnected;
        mLocalPeer = nullptr;
        mPeers.clear();
    }
    const uint32_t now = GetElapsedMilliseconds();
    // Handling a peer's messages can add peers to the list and mark others for death.
    for (size_t i = 0; i < mPeers.size() && mLocalPeer && !mLocalPeer->isMarkedForDeath; ++i)
    {
        if (!mPeers[i]->isMarkedForDeath)
        {
            mPeers[i]->Process(now, mProxies);
            PollTransportEvents(*mPeers[i]);
        }
    }
    ProcessOutgoingProxyMessages();
    ProcessCheckAddressList();
}

void Session::PollTransportEvents(Peer& sender)
{
    for (SessionMessage::PeerMessage& message : sender.TakeMessages())
    {
        // Messages of a peer that hasn't been admitted are ignored.
        if (!mHasConnectEnded && !sender.isApplicant)
        {
            std::visit([&](auto& known) { On(sender, known); }, message);
        }
    }
}

void Session::UpdateConnecting()
{
    const Peer* host = FindHost();
    if (host && !host->isPending)
    {
        mState = State::Connected;
        mEvents.push_back(ConnectionEvent{{SessionOperationInfo::Success, "SessionOperationInfo::SUCCESS"}});
    }
    else if (!mLocalPeer->isHost && !mHasConnectEnded && mNow - mConnectStart > ConnectSeconds)
    {
        mHasConnectEnded = true;
        mEvents.push_back(ConnectionEvent{{SessionOperationInfo::TimedOut, "SessionOperationInfo::TIMEOUT"}});
    }
    else if (mLocalPeer->id == 0 && !mHasConnectEnded && mNow != mLastJoinRequest && host && !host->isLocal &&
             host->WasClosedByRemote())
    {
        // The host sends its reason for refusing only once, then closes the route. We missed it, so we ask
        // again.
        DestroyPeer(host);
        AskToJoin();
    }
}

void Session::UpdateConnected()
{
    if (mNow - mLastStatistics > StatisticsSeconds)
    {
        mLastStatistics = mNow;
        for (const auto& peer : mPeers)
        {
            if (!peer->isMarkedForDeath)
            {
                peer->LogStatus();
            }
        }
        SessionMessage::LogMessageCounts();
        SessionMessage::ResetMessageCounts();
    }
    if (IsBetterHostThere())
    {
        SelectNewSessionHost();
    }
    if (mLocalPeer->isHost)
    {
        UpdateHost();
    }
    else
    {
        UpdateMember();
    }
}

}
