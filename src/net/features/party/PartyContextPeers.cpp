/*
 * Drains the session's events and keeps two lists in step with them: mPeers, which holds each
 * accepted peer, and mParty->stations, to which only the host adds here. A joining peer passes
 * ValidateCustomData first, which may already reserve slots, and then OnNewPeer, which records and
 * seats him. Leaving runs through OnPeerRemoved into RemoveStation, which frees the seat,
 * announces each player and ends the party with its last station. The station list is changed
 * before UpdateSlotInfo runs, since the seats are worked out from it.
 */
#include <algorithm>

#include "net/features/IdText.h"
#include "net/features/party/PartyContext.h"
#include "net/features/party/PartyJobs.h"
#include "net/online/Services.h"

// How stations come and go, and how one of them becomes the host.

namespace Net
{

namespace
{
StationId GetStationIdOf(const PartyJoinData& peer)
{
    return peer.station.id;
}

// The first user in the group list is the leader. For the group {7, 8, 9} this holds for the
// station of user 7 and not for that of 8. Both tests for empty must come before front() is
// called.
bool LeadsGroup(const PartyJoinData& peer)
{
    return !peer.group.empty() && !peer.station.players.empty() &&
           peer.group.front() == peer.station.players.front().user;
}
}

void PartyContext::ProcessSessionEvent()
{
    // Reads until GetEvent has nothing more, so one call handles the whole backlog.
    while (const std::optional<SessionEvent> event = mSession.GetEvent())
    {
        if (const auto* added = std::get_if<NewPeerAcceptedEventEx>(&*event))
        {
            dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_NEWPEER");
            OnNewPeer(*added);
        }
        else if (const auto* gone = std::get_if<PeerDisconnectionEvent>(&*event))
        {
            dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_DESTROYPEER");
            OnPeerRemoved(StationId(gone->peer.id), gone->reason);
            // Once our own peer is gone the others are out of reach too, so they all go with the
            // same reason.
            if (gone->peer.isLocal)
            {
                RemoveRemainingStations(gone->reason);
            }
        }
        else if (const auto* data = std::get_if<GameDataReceivedEvent>(&*event))
        {
            Deliver(*data);
        }
        else if (const auto* migration = std::get_if<PeerHostMigrationEvent>(&*event))
        {
            dbTimeStampedTracefAux("AdvertisementInternal::Process - EVENT_HOSTMIGRATION");
            OnHostMigration(*migration);
        }
        else if (const auto* connection = std::get_if<ConnectionEvent>(&*event))
        {
            // The cast relies on this job name belonging to JoinPartyAsync alone.
            for (PartyAsyncJob* job : FindPartyJobs(JoinPartyAsync::Name, mKey))
            {
                static_cast<JoinPartyAsync*>(job)->SetOperationInfo(connection->result);
            }
        }
    }
}

// Coming

bool PartyContext::ValidateCustomData(const ByteVector& customData, SessionOperationInfo& refusal)
{
    dbTimeStampedTracefAux("ValidateCustomData: called with %d bytes of custom data", customData.size());
    PartyJoinData data;
    ByteReader reader(customData);
    // An empty result means that the peer is welcome, hence the negated return. FindRefusal sees
    // only data that could be read.
    const std::optional<SessionOperationInfo> found =
        data.Read(reader) ? FindRefusal(data)
                          : SessionOperationInfo{MatchCode::NotJoinable, "corrupt data in stream!"};
    // Written in both cases, so that an accepted peer leaves no old refusal behind.
    refusal = found.value_or(SessionOperationInfo());
    return !found;
}

// Gives the reason to turn a peer away, or nothing if he may come. The slot test stands last
// because for a leader it reserves seats, which must not happen for somebody refused on other
// grounds.
std::optional<SessionOperationInfo> PartyContext::FindRefusal(const PartyJoinData& data)
{
    // A member accepts everybody, because the seats are the host's to give.
    if (!mSession.IsHost())
    {
        return std::nullopt;
    }
    if (data.station.players.size() != 1)
    {
        return {{MatchCode::SeveralPlayers, "unable to handle multiple players per station!"}};
    }
    const UserId user = data.station.players.front().user;
    if (FindPlayer(user))
    {
        return {{MatchCode::SamePlayer, "same player already exists in game"}};
    }
    // Players who follow a leader rely on the leader's reservation.
    const bool hasSeat =
        mParty && (LeadsGroup(data) ? ReserveGroupSlots(mParty->description.slots, user, data.group.size())
                                    : !data.group.empty() ||
                                          ChooseSlot(mParty->description.slots, user) != SlotInfo::NoIndex);
    // A host without a party record ends here too. The leader of a group of 3 needs a reservation
    // for 3, a follower is let in without a slot test, and a lone player needs one slot from
    // ChooseSlot.
    if (!hasSeat)
    {
        return {{MatchCode::NoSlot, "no slot available for this user"}};
    }
    return std::nullopt;
}

// Each machine records the peer, but only the host adds his station to the party and seats him.
void PartyContext::OnNewPeer(const NewPeerAcceptedEventEx& event)
{
    PartyJoinData data;
    ByteReader reader(event.customData);
    data.Read(reader); // ValidateCustomData has read the same
    PartyStation& station = data.station;
    // The id and flags come from the session's event and replace whatever the peer wrote in his
    // own data.
    station.id = StationId(event.peer.id);
    station.isLocal = event.peer.isLocal;
    station.isHost = event.peer.isHost;
    for (PartyPlayer& player : station.players)
    {
        player.station = station.id;
    }
    // Listed even while there is no party, so that OnPeerRemoved and CheckDanglingPeers know him
    // later.
    mPeers.push_back(data);
    if (!mParty)
    {
        return;
    }
    mService.OnPeerJoined(mParty->description.sessionId, data);
    // Prevents a second entry for a listed station, and makes sure that players.front() below
    // exists.
    if (!mSession.IsHost() || FindStation(station.id) || station.players.empty())
    {
        return;
    }
    if (station.isHost)
    {
        mParty->description.address = station.address;
    }
    mParty->stations.push_back(station);
    const PartyPlayer& player = station.players.front();
    mParty->gone.erase(player.user);
    // A group member takes a seat held under his leader's id before UpdateSlotInfo runs, which
    // would otherwise choose a slot for him as for anybody else.
    if (!data.group.empty())
    {
        SeatReservedPlayer(mParty->description.slots, {player.user, player.name, 0, SlotPreferences::Any, {}},
                           data.group.front(), mParty->swaps);
    }
    UpdateSlotInfo();
    BumpChangeNumber();
    mParty->addedStations.push_back(station);
}

// Going

void PartyContext::KickStation(StationId id, uint32_t reason, const std::string& message)
{
    if (!mSession.IsHost())
    {
        dbTimeStampedTracefAux("Ignoring attempt by non-host to kick station %s", FormatID(id));
    }
    else if (const PartyStation* station = FindStation(id); station && !station->isLocal)
    {
        // The code sent is a sum: reason 2 goes out as Kicked + 2. The station isn't taken off the
        // list here.
        mSession.KickOut(PeerId(id), {int(reason + MatchCode::Kicked), message});
    }
    else if (mParty)
    {
        dbTimeStampedTracefAux("Ignoring attempt to kick %s station %s", station ? "local" : "unknown",
                               FormatDecimalID(id));
    }
}

void PartyContext::OnPeerRemoved(StationId id, const SessionOperationInfo& reason)
{
    if (const auto found = std::ranges::find(mPeers, id, GetStationIdOf); found != mPeers.end())
    {
        // Moved out before the erase, since the service and the group test still need the record.
        const PartyJoinData peer = std::move(*found);
        mPeers.erase(found);
        if (mParty)
        {
            mService.OnPeerLeft(mParty->description.sessionId, peer);
        }
        // The followers' seats hang on the leader's reservation, so it is given back when he goes.
        // A follower's departure leaves it alone.
        if (mParty && LeadsGroup(peer))
        {
            ReleaseGroupSlots(mParty->description.slots, peer.group.front());
        }
    }
    // A member leaves it to the host to say who has gone, as long as there is a host to say it.
    const PartyStation* station = FindStation(id);
    // An unknown id is passed on as well; RemoveStation merely logs it.
    if (mParty && (!station || mSession.IsHost() || station->isHost || !IsSessionAlive()))
    {
        RemoveStation(id, reason);
    }
}

// Takes a station out of the party and then reports each of its players. Seats and change number
// are brought up to date first, so whoever hears of the removal finds the party already changed.
void PartyContext::RemoveStation(StationId id, const SessionOperationInfo& reason)
{
    const PartyStation* found = FindStation(id);
    if (!found)
    {
        dbTimeStampedTracefAux("station %s not found in station list, could be failed connect", FormatID(id));
        return;
    }
    // A copy, because the erase invalidates the pointer and the players are needed below.
    const PartyStation station = *found;
    std::erase_if(mParty->stations, [id](const PartyStation& one) { return one.id == id; });
    UpdateSlotInfo();
    BumpChangeNumber();

    RemovedPlayerInfo removed = DescribeRemoval(reason);
    removed.url = station.address;
    removed.station = id;
    removed.wasLocal = station.isLocal;
    for (const PartyPlayer& player : station.players)
    {
        removed.user = player.user;
        removed.name = player.name;
        if (HostsParty())
        {
            mParty->removedPlayers.push_back(removed);
        }
        AnnounceRemoval(removed);
    }
    // mParty is tested again in case the party ended during the announcements.
    if (mParty && mParty->stations.empty())
    {
        DestroyPartyInfo();
    }
}

// Peers go first, by the usual way. On a member, OnPeerRemoved may leave a station listed for the
// host to remove, so the second loop clears what is left. Both loops end because each round erases
// the front entry.
void PartyContext::RemoveRemainingStations(const SessionOperationInfo& reason)
{
    while (!mPeers.empty())
    {
        OnPeerRemoved(mPeers.front().station.id, reason);
    }
    while (mParty && !mParty->stations.empty())
    {
        RemoveStation(mParty->stations.front().id, reason);
    }
    // Covers a party that had no stations. After a last station, RemoveStation has already made
    // this call.
    DestroyPartyInfo();
}

void PartyContext::RemoveAllPeers()
{
    dbTimeStampedTracefAux("RemoveAllPeers - flushing local session peer data");
    if (IsSessionConnected())
    {
        mSession.Disconnect({MatchCode::Local, "User_Disconnect"}); // or the others wait for a time-out
    }
    mSession.Reset({MatchCode::Local, "MatchInternal::PeerRemoveAll"});
    // Flushes the lists at once instead of waiting for disconnection events to be read.
    RemoveRemainingStations({});
}

// Removes stations that have no peer behind them. With stations 1, 2 and 3 and peers 1 and 3, the
// first round removes 2, and the second finds nothing and returns.
void PartyContext::CheckDanglingPeers()
{
    while (mParty)
    {
        // Searched anew in each round, since RemoveStation changes the vector and may end the
        // party.
        const auto dangling = std::ranges::find_if(mParty->stations, [this](const PartyStation& station) {
            return std::ranges::count(mPeers, station.id, GetStationIdOf) == 0;
        });
        if (dangling == mParty->stations.end())
        {
            return;
        }
        dbTimeStampedTracefAux(
            "I'm the host and I detected a dangling peer, this is only valid during host migration");
        // The id is passed by value, so it outlives the erased entry.
        RemoveStation(dangling->id, {});
    }
}

// A new host

void PartyContext::OnHostMigration(const PeerHostMigrationEvent& event)
{
    if (event.previousHost.isLocal)
    {
        dbTimeStampedTracefAux("Somebody is claiming we're no longer host, how can this be");
    }
    if (!mParty)
    {
        return;
    }
    auto migration = MakeEvent<PartyHostMigrationEvent>();
    migration.oldHost = StationId(event.previousHost.id);
    migration.newHost = StationId(event.newHost.id);
    if (mSession.IsHost())
    {
        dbTimeStampedTracefAux("Hosting has migrated to us, updating match info");
        PartyStation station = GetStation(migration.newHost).value_or(PartyStation());
        // The event knows the new role, so its flags replace those in the copy that goes to the
        // service.
        station.isLocal = event.newHost.isLocal;
        station.isHost = event.newHost.isHost;
        BumpChangeNumber();
        mService.SetHostStation(mKey, mParty->description.sessionId, station, {});
    }
    else
    {
        // The new host may have noticed first; what he sent then was refused here. Asking for no seat makes
        // him send again.
        RequestSlot({GetLocalUserID(), {}, SlotInfo::NoIndex, SlotPreferences::Any, {}});
    }
    // A new host who isn't listed yields a default station; newHost still holds his id.
    migration.station = GetStation(migration.newHost).value_or(PartyStation());
    DispatchEvent(migration);
}

}
