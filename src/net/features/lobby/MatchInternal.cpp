#include "net/features/lobby/MatchInternal.h"

#include <algorithm>

#include "kits/fault/Assert.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/MessageInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/HostAsync.h"
#include "net/features/lobby/JoinAsync.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

MatchInternal& MatchInternal::Get()
{
    return GetImplementation<MatchInternal>(NetworkManager::Get()->GetMatchInterface());
}

MatchInternal::MatchInternal(const Neighbours& neighbours)
    : AsyncJob("MatchInternal"), MessageListener(MatchMessage::Channel), mServices(neighbours.services),
      mAccount(neighbours.account), mLeaderboards(neighbours.leaderboards),
      mAdvertisements(neighbours.advertisements), mMessages(neighbours.messages),
      mSession(neighbours.sessions, &mValidator)
{
    mMessages.CreateChannel(MatchMessage::Channel, true, true);
    mMessages.SetMatchSession(&mSession);
    mAdvertisements.SetLobby(this);
}

MatchInternal::~MatchInternal()
{
    if (IsSessionAlive())
    {
        mSession.Disconnect({MatchCode::Local, "User_Disconnect"});
    }
    mAdvertisements.SetLobby(nullptr);
    mMessages.SetMatchSession(nullptr);
    mMessages.DestroyChannel(MatchMessage::Channel);
}

bool MatchInternal::IsJoining()
{
    return IsRequestRunning(JoinAsync::Name) || IsRequestRunning(HostAsync::Name);
}

bool MatchInternal::IsHost()
{
    // A host job that is about to fail doesn't make a guest the owner of his host's description.
    return mSession.IsHost() || (IsRequestRunning(HostAsync::Name) && !IsSessionAlive());
}

UserId MatchInternal::GetLocalUserID()
{
    UserInfo user;
    mAccount.GetLocalUser(LocalController, user);
    return user.id;
}

// Copies

PlayerInfo MatchInternal::WithSlot(PlayerInfo player) const
{
    const SlotInfo* slot = mMatch->FindSlot(player.user);
    player.slot = slot ? *slot : SlotInfo();
    return player;
}

StationInfo MatchInternal::WithSlots(StationInfo station) const
{
    for (PlayerInfo& player : station.players)
    {
        player = WithSlot(std::move(player));
    }
    return station;
}

bool MatchInternal::GetMatchInfo(MatchInfo& match)
{
    if (!mMatch)
    {
        return false;
    }
    FillPings(*mMatch);
    match = *mMatch;
    return true;
}

void MatchInternal::GetPlayers(std::vector<PlayerInfo>& players)
{
    players.clear();
    if (!mMatch)
    {
        return;
    }
    FillPings(*mMatch);
    for (const StationInfo& station : mMatch->stations)
    {
        for (const PlayerInfo& player : station.players)
        {
            players.push_back(WithSlot(player));
        }
    }
}

bool MatchInternal::GetPlayer(UserId user, PlayerInfo& player)
{
    const PlayerInfo* found = mMatch ? mMatch->FindPlayer(user) : nullptr;
    player = found ? WithSlot(*found) : PlayerInfo();
    return found;
}

bool MatchInternal::GetStation(StationId id, StationInfo& station)
{
    const StationInfo* found = mMatch ? mMatch->FindStation(id) : nullptr;
    station = found ? WithSlots(*found) : StationInfo();
    return found;
}

bool MatchInternal::GetStationOfPlayer(UserId user, StationInfo& station)
{
    const StationInfo* found = mMatch ? mMatch->FindStationOf(user) : nullptr;
    station = found ? WithSlots(*found) : StationInfo();
    return found;
}

bool MatchInternal::ValidateInvitation(uint64_t matchId, UserId user, const std::u16string& password)
{
    return mMatch && mMatch->matchId == matchId && mMatch->password == password && !mMatch->FindPlayer(user);
}

// Pings

namespace
{
bool IsMeasured(uint16_t ping)
{
    return ping != 0 && ping != SlotInfo::Unreachable;
}
}

void MatchInternal::FillPings(AdvertisementInfo& game)
{
    constexpr uint16_t LocalNetworkPing = 5; // milliseconds
    uint16_t pingToHost = 0;
    if (game.host == UserId::None)
    {
        dbTimeStampedTracefAux("Invalid hostUserID for ad name=%s version=%d", game.name, game.version);
    }
    mAdvertisements.LookupPing(game.host, pingToHost);

    const UserId local = GetLocalUserID();
    const bool isConnected = mMatch && IsSessionConnected();
    for (SlotInfo& slot : game.slots)
    {
        slot.ping = 0;
        slot.isPingEstimated = false;
        if (slot.user == UserId::None || slot.user == local)
        {
            continue;
        }
        if (const StationInfo* station = isConnected ? mMatch->FindStationOf(slot.user) : nullptr)
        {
            slot.ping = mSession.GetPeerPing(PeerId(station->id));
            continue;
        }
        if (!mAdvertisements.LookupPing(slot.user, slot.ping) && isConnected &&
            game.service == AdvertisementInfo::Service::LocalNetwork)
        {
            slot.ping = LocalNetworkPing;
        }
        // A player who can't be reached directly is reached through the host.
        if (slot.ping == SlotInfo::Unreachable && IsMeasured(pingToHost) && IsMeasured(slot.hostPing) &&
            slot.user != game.host)
        {
            slot.ping = uint16_t(std::min(pingToHost + slot.hostPing, SlotInfo::Unreachable - 1));
            slot.isPingEstimated = true;
        }
    }
}

bool MatchInternal::RereadHostPings()
{
    const UserId local = GetLocalUserID();
    bool hasChanged = false;
    for (SlotInfo& slot : mMatch->slots)
    {
        uint16_t ping = 0;
        if (slot.user != UserId::None && slot.user != local)
        {
            mAdvertisements.LookupPing(slot.user, ping);
        }
        hasChanged |= ping != slot.hostPing && !(IsMeasured(ping) && IsMeasured(slot.hostPing));
        slot.hostPing = ping;
    }
    if (hasChanged)
    {
        FillPings(*mMatch);
    }
    return hasChanged;
}

// Changes

void MatchInternal::MarkStations()
{
    const StationId host = GetHostStationID(), local = GetLocalStationID();
    for (StationInfo& station : mMatch->stations)
    {
        station.isHost = station.id == host;
        station.isLocal = station.id == local;
    }
}

void MatchInternal::Publish()
{
    if (!HostsMatch())
    {
        return;
    }
    RereadHostPings();
    ++mMatch->changeNumber;
    mMatch->hasChanged = true;
    if (mSession.IsVisible())
    {
        mAdvertisements.UpdateAdvertisementInfo(mSession, *mMatch);
    }
    MarkStations();
    if (StationInfo* host = mMatch->FindStation(GetHostStationID()))
    {
        host->acknowledgedChange = mMatch->changeNumber;
    }
}

bool MatchInternal::Step()
{
    if (mMatch && std::exchange(mMatch->hasChanged, false))
    {
        AnnounceChange();
    }
    if (!mPeers.empty() && IsIdle())
    {
        dbTimeStampedTracefAux("We're in a disconnected state, removing dangling peers");
        PeerRemoveAll();
    }
    if (HostsMatch() && IsConnected())
    {
        RemoveDanglingStations();
    }
    if (HostsMatch() && RereadHostPings())
    {
        Publish();
    }
    return true;
}

void MatchInternal::AnnounceChange()
{
    if (IsHost() && IsSessionAlive() && !mMatch->stations.empty())
    {
        mMessages.SendToAll(MatchMessage::Channel, MatchMessage::Make(MatchMessage::Kind::Description,
                                                                      static_cast<MatchInfo&>(*mMatch)));
        mMatch->removedPlayers.clear();
    }
    FillPings(*mMatch);
    const MatchInfo current = *mMatch;
    DispatchEvent(MatchInfoUpdatedEvent(std::exchange(mMatch->announced, current), current));
}

void MatchInternal::RemoveDanglingStations()
{
    const auto dangling = std::ranges::find_if(mMatch->stations, [this](const StationInfo& station) {
        return !std::ranges::count(mPeers, station.id);
    });
    if (dangling != mMatch->stations.end())
    {
        dbTimeStampedTracefAux(
            "I'm the host and I detected a dangling peer, this is only valid during host migration");
        RemoveStation(dangling->id, {SessionOperationInfo::Session, "SessionOperationInfo::SESSION"});
    }
}

void MatchInternal::SetMatchType(uint32_t type)
{
    type &= 0xFF;
    if (!HostsMatch() || mMatch->matchType == type)
    {
        return;
    }
    dbTimeStampedTracefAux("MatchInternal::SetMatchType - new type %d - updating server", type);
    mMatch->matchType = type;
    for (SlotInfo& slot : mMatch->slots)
    {
        UpdateSlotRank(slot);
    }
    Publish();
    mAdvertisements.MarkAdvertisementDirty();
}

void MatchInternal::SetText(const std::u16string& text)
{
    if (HostsMatch())
    {
        mMatch->mapName = text;
        Publish();
    }
}

void MatchInternal::SetKey(const std::string& key)
{
    if (HostsMatch())
    {
        mMatch->settings = key;
        Publish();
    }
}

void MatchInternal::SetMatchState(AdvertisementInfo::State state)
{
    if (!HostsMatch() || !IsConnected())
    {
        return;
    }
    if (mMatch->state == state)
    {
        dbTimeStampedTracefAux("MatchInternal::SetMatchState - state %d unchanged ignoring", state);
        return;
    }
    mMatch->state = state;
    Publish();
    if (AdvertisementService::IsUnlisted(*mMatch))
    {
        dbTimeStampedTracefAux(
            "MatchInternal::SetMatchState - state %d not an online game, no server call necessary", state);
    }
    else if (state == AdvertisementInfo::State::Started)
    {
        dbTimeStampedTracefAux("MatchInternal::SetMatchState - state %d - updating server", state);
        StartRequest(mServices.advertisement->CreateUpdateStateAsync(*mMatch));
    }
}

void MatchInternal::SetVisible(bool visible)
{
    if (!HostsMatch())
    {
        return;
    }
    if (!IsConnected())
    {
        dbTimeStampedTracefAux("SetVisible called while !IsConnected");
        return;
    }
    // While it was hidden, what the session shows has not followed the changes.
    mAdvertisements.UpdateAdvertisementInfo(mSession, *mMatch);
    mSession.SetVisible(visible && mMatch->service == AdvertisementInfo::Service::LocalNetwork);
    if (mMatch->service == AdvertisementInfo::Service::Online)
    {
        mAdvertisements.OnMatchVisibilityChanged(visible);
    }
}

void MatchInternal::SetMoveSlotBehavior(std::unique_ptr<MoveSlotBehavior> behavior)
{
    Assert(behavior);
    mMoveSlot = std::move(behavior);
}

void MatchInternal::SetUpdateSlotRankBehavior(std::unique_ptr<UpdateSlotRankBehavior> behavior)
{
    Assert(behavior);
    mSlotRank = std::move(behavior);
}

bool MatchInternal::ReportMatchResults(int controller, const MatchResults& results)
{
    if (!mMatch)
    {
        return false;
    }
    UserInfo user;
    if (!mAccount.GetLocalUser(controller, user))
    {
        dbTimeStampedTracefAux(
            "MatchInternal::ReportMatchResults: Call to accountInterface.GetLocalUser returned "
            "false. Check value of index given");
        return false;
    }
    return StartRequest(mServices.match->CreateReportResultsAsync(mMatch->matchId, user.id, results)) >= 0;
}

}
