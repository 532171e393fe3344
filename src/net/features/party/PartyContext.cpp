#include "net/features/party/PartyContext.h"

#include "kits/host/System.h"
#include "net/cache/UserCaches.h"
#include "net/features/AccountInterface.h"
#include "net/features/party/PartyJobs.h"
#include "net/online/Requests.h"
#include "net/online/Services.h"

// The description: its beginning and end, and how its changes reach the members and the listeners.

namespace Net
{

PartyContext::PartyContext(PartyKey key, const Neighbours& neighbours)
    : mKey(key), mService(neighbours.service), mAccount(neighbours.account), mMessages(neighbours.messages),
      mSession(neighbours.sessions, this)
{}

bool PartyContext::IsBusy() const
{
    return HasOtherPartyJob(JoinPartyAsync::Name, mKey) || HasOtherPartyJob(HostPartyAsync::Name, mKey);
}

bool PartyContext::IsLeaving() const
{
    return HasOtherPartyJob(LeavePartyAsync::Name, mKey);
}

bool PartyContext::IsHost()
{
    // A host job that is about to fail doesn't make a member the owner of his host's description.
    return mSession.IsHost() || (HasOtherPartyJob(HostPartyAsync::Name, mKey) && !IsSessionAlive());
}

UserId PartyContext::GetLocalUserID()
{
    UserInfo user;
    mAccount.GetLocalUser(LocalController, user);
    return user.id;
}

PartyStation* PartyContext::FindStation(StationId id)
{
    return mParty ? FindStationIn(mParty->stations, id) : nullptr;
}

PartyStation* PartyContext::FindStationOf(UserId user)
{
    return mParty ? FindStationOfUserIn(mParty->stations, user) : nullptr;
}

PartyPlayer* PartyContext::FindPlayer(UserId user)
{
    PartyStation* station = FindStationOf(user);
    return station ? FindUserIn(station->players, user) : nullptr;
}

std::optional<PartyStation> PartyContext::GetStation(StationId id)
{
    const PartyStation* found = FindStation(id);
    if (!found)
    {
        return std::nullopt;
    }
    PartyStation station = *found;
    for (PartyPlayer& player : station.players)
    {
        const PartySlot* slot = FindUserIn(mParty->description.slots, player.user);
        player.slot = slot ? *slot : PartySlot();
    }
    return station;
}

std::optional<PartyStation> PartyContext::GetStationOfPlayer(UserId user)
{
    const PartyStation* station = FindStationOf(user);
    return station ? GetStation(station->id) : std::nullopt;
}

// Beginning and end

PartyInfo& PartyContext::CreatePartyInfo()
{
    mSession.Reset({MatchCode::Local, "AdvertisementInternal::ResetSession()"});
    mPeers.clear();
    dbTimeStampedTracefAux("Created Partyinfo");
    mParty = Party();
    mParty->description.key = mKey;
    return *mParty;
}

bool PartyContext::CreateJoinData(const std::vector<UserId>& group, ByteVector& bytes)
{
    std::vector<UserInfo> users;
    mAccount.GetLocalUsers(users);
    PartyJoinData data;
    data.station.id = GetLocalStationID();
    data.station.name = Plat::System::GetComputerName();
    for (const UserInfo& user : users)
    {
        data.station.players.push_back({user.id, data.station.id, user.name, {}});
    }
    data.group = group;
    bytes.clear();
    ByteWriter writer(bytes);
    return !users.empty() && data.Write(writer);
}

void PartyContext::OnServiceJoinSuccess()
{
    dbTimeStampedTracefAux("OnServiceJoinSuccess - joined online party, server leave notification required");
    mParty->needsServerLeave = true;
}

int PartyContext::LeavePartyInternal()
{
    if (mParty && std::exchange(mParty->needsServerLeave, false))
    {
        return StartRequest(mService.CreateLeavePartyAsync(mKey, mParty->description.sessionId));
    }
    dbTimeStampedTracefAux("LeavePartyInternal - no action taken, needLeave=%d", 0);
    return -1;
}

void PartyContext::DestroyPartyInfo()
{
    if (!mParty || std::exchange(mParty->isEnding, true))
    {
        return;
    }
    DispatchEvent(MakeEvent<DestroyPartyEvent>());
    LeavePartyInternal();
    dbTimeStampedTracefAux("Destroyed Partyinfo");
    mParty.reset();
}

// Changes

void PartyContext::BumpChangeNumber()
{
    if (!HostsParty() || mParty->stations.empty())
    {
        return;
    }
    // Wraps: a host who takes over goes on from whatever number the old one has sent.
    mParty->changeNumber = int32_t(uint32_t(mParty->changeNumber) + 1);
    mParty->hasChanged = true;
    for (PartyStation& station : mParty->stations)
    {
        station.isHost = station.id == GetHostStationID();
        if (station.isHost)
        {
            station.acknowledgedChange = mParty->changeNumber;
            break;
        }
    }
}

void PartyContext::Step()
{
    ProcessSessionEvent();
    if (IsBusy())
    {
        return;
    }
    if (mParty && std::exchange(mParty->hasChanged, false))
    {
        AnnounceChange();
    }
    if (IsConnected() && IsHost())
    {
        CheckDanglingPeers();
    }
}

void PartyContext::AnnounceChange()
{
    if (IsSessionAlive())
    {
        if (IsHost())
        {
            BroadcastPartyInfo();
        }
        else
        {
            AcknowledgePartyInfo();
        }
    }
    if (mParty)
    {
        auto event = MakeEvent<PartyInfoUpdatedEvent>();
        event.current = *mParty;
        event.previous = std::exchange(mParty->snapshot, event.current);
        DispatchEvent(event);
    }
}

void PartyContext::BroadcastPartyInfo()
{
    PartyInfo told = *mParty;
    const ByteVector forMembers = Make(PartyMessage::PMT_PartyInfo, mKey, told);
    told.addedStations = told.stations; // to a newcomer everybody is new
    const ByteVector forNewcomers = Make(PartyMessage::PMT_PartyInfo, mKey, told);
    for (const PartyStation& station : told.stations)
    {
        if (station.id != GetLocalStationID())
        {
            SendToStation(station.id,
                          FindStationIn(mParty->addedStations, station.id) ? forNewcomers : forMembers);
        }
    }
    mParty->removedPlayers.clear();
    AnnounceAddedStations();
}

void PartyContext::AcknowledgePartyInfo()
{
    for (RemovedPlayerInfo& removed : std::exchange(mParty->removedPlayers, {}))
    {
        removed.wasLocal = removed.station == GetLocalStationID();
        AnnounceRemoval(removed);
    }
    AnnounceAddedStations();
    if (mParty)
    {
        const PartyMessage::PartyInfoAck ack{GetLocalStationID(), uint32_t(mParty->changeNumber)};
        SendToStation(GetHostStationID(), Make(PartyMessage::PMT_PartyInfoAck, mKey, ack));
    }
}

void PartyContext::AnnounceAddedStations()
{
    if (!mParty)
    {
        return;
    }
    for (const PartyStation& station : std::exchange(mParty->addedStations, {}))
    {
        for (const PartyPlayer& player : station.players)
        {
            // A player who has left in the meantime would stay in the listeners' lists for ever.
            if (FindPlayer(player.user))
            {
                mParty->gone.erase(player.user);
                FindCache<UserNameCache>()->SetUserName(player.user, player.name);
                auto event = MakeEvent<PartyMemberAddedEvent>();
                event.player = player;
                DispatchEvent(event);
            }
        }
    }
}

void PartyContext::AnnounceRemoval(const RemovedPlayerInfo& removed)
{
    // The session and the next host's description both tell of a host who has gone.
    if (mParty && mParty->gone.insert(removed.user).second)
    {
        auto event = MakeEvent<PartyMemberRemovedEvent>();
        event.player = removed;
        DispatchEvent(event);
    }
}

}
