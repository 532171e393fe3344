/*
 * Creates and destroys mMatch, and keeps its stations in step with the peers of the session. A
 * joining station packs itself into JoinData with CreatePeerAddInfo; the host reads that once in
 * ValidateCustomData to refuse or admit it, and again in OnPeerAdded to enter the station and seat
 * its players. Departures run through OnPeerRemoved and RemoveStation, and the set `gone` keeps a
 * player's removal from being announced twice. Disconnecting is a job that waits for the session
 * to end before it clears the rest. After a change of host, the station that takes over publishes
 * the match under its own player.
 */
#include <algorithm>

#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/host/System.h"
#include "net/cache/PingCache.h"
#include "net/cache/StatsCaches.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/features/Queries.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/Requests.h"
#include "net/online/ServiceLayer.h"

// How a match begins and ends on this station, and how others come and go.

namespace Net
{

// Beginning

void MatchInternal::CreateMatchInfo(MatchInfo match)
{
    // Session, peers and old match go before the new match is stored. DestroyMatchInfo may still
    // have to send a leave request, which is built from the old one.
    mSession.Reset({MatchCode::Local, "AdvertisementInternal::ResetSession()"});
    mPeers.clear();
    DestroyMatchInfo();
    dbTimeStampedTracefAux("Created Matchinfo");
    mMatch.emplace(std::move(match));
    mIsJoinable = true;
}

void MatchInternal::OnJoinAdvertisementSuccess()
{
    dbTimeStampedTracefAux(
        "OnJoinAdvertisementSuccess - joined online match, server leave notification required");
    // LeaveMatchInternal looks at this mark and clears it. The match must exist already when this
    // is called.
    mMatch->mustLeaveService = true;
}

// Returns false if nobody is logged in here or writing fails. Without users nothing is written,
// and `bytes` comes back empty.
bool MatchInternal::CreatePeerAddInfo(const std::u16string& password,
                                      const std::vector<JoinPingResult>& pings, ByteVector& bytes)
{
    std::vector<UserInfo> users;
    mAccount.GetLocalUsers(users);
    AutomatchInterface* automatch = NetworkManager::Get()->GetAutomatchInterface();
    // One team id for the whole station; NoTeam if there is no automatch interface.
    const uint64_t team = automatch ? automatch->GetTeamStatsID() : PlayerInfo::NoTeam;

    JoinData data;
    data.station.id = GetLocalStationID();
    data.station.name = Plat::System::GetComputerName();
    mAdvertisements.GetVersionInfo(data.station.modInfo);
    data.password = password;
    data.pings = pings;
    for (const UserInfo& user : users)
    {
        PlayerInfo& player = data.station.players.emplace_back();
        player.user = user.id;
        // Our own idea of the station id. The host overwrites it in OnPeerAdded with the one the
        // session gave the peer.
        player.station = data.station.id;
        player.name = user.name;
        player.teamStatistics = team;
        data.userStats.push_back(user.stats);
    }
    // Team statistics travel only if there is a team and its figures are at hand; otherwise the
    // list stays empty.
    if (PartyStats stats; team != PlayerInfo::NoTeam && mLeaderboards.GetPartyStats(team, stats))
    {
        data.teamStats.push_back(std::move(stats));
    }
    bytes.clear();
    ByteWriter writer(bytes);
    return !users.empty() && data.Write(writer);
}

// Coming

bool MatchInternal::JoinValidator::ValidateCustomData(const ByteVector& customData,
                                                      SessionOperationInfo& refusal)
{
    dbTimeStampedTracefAux("ValidateCustomData: called with %d bytes of custom data", customData.size());
    JoinData data;
    ByteReader reader(customData);
    // Data that can't be read counts as a refusal of its own, so FindRefusal sees complete data
    // only.
    const std::optional<SessionOperationInfo> found =
        data.Read(reader) ? lobby.FindRefusal(data)
                          : SessionOperationInfo{MatchCode::NotJoinable, "stream failure - corrupt data"};
    if (found)
    {
        // Written on a refusal only; a station that is let in leaves it untouched.
        refusal = *found;
    }
    return !found;
}

// Returns the first objection in the order of the table, or nothing if the station may come in. A
// station that isn't the host objects to nobody.
std::optional<SessionOperationInfo> MatchInternal::FindRefusal(const JoinData& data)
{
    // The first peer of a host is his own.
    if (!mSession.IsHost() || mPeers.empty())
    {
        return std::nullopt;
    }
    if (!mMatch)
    {
        return SessionOperationInfo{MatchCode::NotJoinable, "match is not joinable"};
    }
    const ModInfo &theirs = data.station.modInfo, &ours = mMatch->modInfo;
    const bool isAlone = data.station.players.size() == 1;
    // None for a station with several players or without any, so that front() is never called on
    // an empty list.
    const UserId user = isAlone ? data.station.players.front().user : UserId::None;
    // All conditions are worked out while the table is built, even those after the first that
    // applies. They must therefore bear a user of None. The order decides what is reported: a
    // wrong password hides a wrong version, and a station of two is told SeveralPlayers even if no
    // seat is free.
    const struct
    {
        bool applies;
        int code;
        const char* text;
    } refusals[] = {
        {data.password != mMatch->password, MatchCode::Password, "password mismatch"},
        {theirs.isDevMode != ours.isDevMode, MatchCode::DevMode, "isDevMode mismatch"},
        {theirs.modName != ours.modName, MatchCode::ModName, "modName mismatch"},
        {theirs.modVersion != ours.modVersion, MatchCode::ModVersion, "modVersion mismatch"},
        {theirs.appBinaryCRC != ours.appBinaryCRC, MatchCode::AppBinaryCRC, "appBinaryCRC mismatch"},
        {theirs.modDllFile != ours.modDllFile, MatchCode::ModDllFile, "modDllFile mismatch"},
        {theirs.modDllCRC != ours.modDllCRC, MatchCode::ModDllCRC, "modDllCRC mismatch"},
        {theirs.dataCRC != ours.dataCRC, MatchCode::DataCRC, "dataCRC mismatch"},
        {!mIsJoinable, MatchCode::NotJoinable, "match is not joinable"},
        {!isAlone, MatchCode::SeveralPlayers, "unable to handle multiple players per station!"},
        {!FindFreeSlot(user), MatchCode::NoSlot, "no slot available for this user"},
        {mMatch->FindPlayer(user) != nullptr, MatchCode::SamePlayer, "same player already exists in game"},
        {!mMatch->isAutomatch && IsRelationshipType(user, Relationship::Type::Ignored), MatchCode::Ignored,
         "same player already exists in game"}};
    for (const auto& refusal : refusals)
    {
        if (refusal.applies)
        {
            return SessionOperationInfo{refusal.code, refusal.text};
        }
    }
    return std::nullopt;
}

/// A station is believed about its own players, but for their names, and only once it is in.
void MatchInternal::StoreJoinData(const JoinData& data)
{
    const std::vector<PlayerInfo>& players = data.station.players;
    for (const UserStats& stats : data.userStats)
    {
        // Statistics about somebody who isn't on the sending station are dropped.
        if (std::ranges::count(players, stats.user, &PlayerInfo::user))
        {
            FindCache<UserStatsCache>()->StoreClaim(stats);
        }
    }
    for (const PartyStats& stats : data.teamStats)
    {
        if (std::ranges::count(players, stats.party, &PlayerInfo::teamStatistics))
        {
            FindCache<PartyStatsCache>()->StoreClaim(stats);
        }
    }
    // Of the station's measurements only that of the way to here says something about this machine.
    const auto toHere = std::ranges::find(data.pings, GetLocalUserID(), &JoinPingResult::user);
    // The station measured its way to several users perhaps, but just the entry naming our user is
    // kept. It is stored under the station's first player; the host admits no station with more
    // than one.
    if (toHere != data.pings.end() && !players.empty())
    {
        FindCache<PingCache>()->StorePing(players.front().user, toHere->ping);
    }
}

/// Without the service nobody keeps two players from having one name.
std::u16string MatchInternal::MakeUniqueName(const std::u16string& name) const
{
    const auto isTaken = [this](const std::u16string& wanted) {
        return std::ranges::any_of(mMatch->stations, [&](const StationInfo& station) {
            return std::ranges::any_of(station.players, [&](const PlayerInfo& player) {
                // Upper and lower case count as the same name.
                return Crt::WcsICmp(player.name, wanted) == 0;
            });
        });
    };
    const std::u16string given = name.empty() ? u"?" : name; // a line without a name is the system's
    std::u16string unique = given;
    // The number is put behind the given name each time: if "Wolf" and "Wolf 2" are taken, the
    // result is "Wolf 3" and not "Wolf 2 2".
    for (int number = 2; isTaken(unique); ++number)
    {
        unique = given + u" " + Fault::ToWide(std::to_string(number));
    }
    return unique;
}

void MatchInternal::OnPeerAdded(const NewPeerAcceptedEventEx& event)
{
    const auto id = StationId(event.peer.id);
    // Entered before the data is read, so that OnPeerRemoved finds the peer even if its data was
    // corrupt. FindRefusal also needs the host's own peer in the list.
    mPeers.push_back(id);
    JoinData data;
    ByteReader reader(event.customData);
    if (!data.Read(reader))
    {
        return;
    }
    // What the local station says about itself needs no storing as a claim.
    if (!event.peer.isLocal)
    {
        StoreJoinData(data);
    }
    // Only the host enters stations; the others learn of them from his description.
    if (!HostsMatch() || mMatch->FindStation(id))
    {
        return;
    }
    data.station.id = id;
    for (PlayerInfo& player : data.station.players)
    {
        // Done before the station joins the list, or the player's own name would count as taken
        // and "Wolf" would become "Wolf 2".
        player.name = MakeUniqueName(player.name);
        player.station = id;
        mMatch->gone.erase(player.user);
    }
    mMatch->stations.push_back(data.station);
    // Seats first, then the description, then the events, so that both tell of a player who has
    // had his chance of a seat.
    UpdateSlotInfo();
    Publish();
    for (const PlayerInfo& player : WithSlots(data.station).players)
    {
        DispatchEvent(AddPlayerEvent(player));
    }
}

// Going

void MatchInternal::AnnounceRemoval(const RemovedPlayerInfo& removed)
{
    // The session and the host's description both tell of it, in either order.
    if (mMatch && mMatch->gone.insert(removed.user).second)
    {
        // insert reports true for the first call alone. The entry goes when the player comes back,
        // in OnPeerAdded or AnnouncePlayers.
        DispatchEvent(RemovePlayerEvent(removed));
    }
}

/// `how`: reason, detail and message.
void MatchInternal::RemovePlayers(const StationInfo& station, RemovedPlayerInfo how)
{
    how.url = station.url;
    how.station = station.id;
    how.wasLocal = station.isLocal;
    // `station` has to be a copy and not an element of mMatch->stations, since a listener may
    // change that list during the loop. Both callers see to it.
    for (const PlayerInfo& player : station.players)
    {
        how.user = player.user;
        how.name = player.name;
        // The list travels with the host's description and lets the others announce the removal
        // too. This has to come before AnnounceRemoval, which enters the player in `gone`.
        if (HostsMatch() && !mMatch->gone.contains(player.user))
        {
            mMatch->removedPlayers.push_back(how);
        }
        AnnounceRemoval(how);
    }
}

void MatchInternal::KickStation(StationId id, uint32_t reason, const std::string& message)
{
    if (!IsHost())
    {
        dbTimeStampedTracefAux("Ignoring attempt by non-host to kick station %s", FormatID(id));
        return;
    }
    if (!mMatch)
    {
        return;
    }
    const StationInfo* found = mMatch->FindStation(id);
    // The host can't kick himself by this way; leaving is done with Disconnect.
    if (!found || found->isLocal)
    {
        dbTimeStampedTracefAux("Ignoring attempt to kick %s station %s", found ? "local" : "unknown",
                               FormatID(id));
        return;
    }
    const StationInfo station = *found;
    // The caller's reason is added to the base code, so reason 2 is sent as Kicked + 2.
    mSession.KickOut(PeerId(id), {MatchCode::Kicked + int(reason), message});
    RemovedPlayerInfo how;
    how.reason = RemovedPlayerInfo::Reason::Kicked;
    how.detail = reason;
    how.message = message;
    // Announced at once with the kick's own reason. When the session reports the peer gone later,
    // RemoveStation takes it off the list, and `gone` stops a second announcement.
    RemovePlayers(station, how);
}

void MatchInternal::RemoveStation(StationId id, const SessionOperationInfo& reason)
{
    const StationInfo* found = mMatch->FindStation(id);
    if (!found)
    {
        dbTimeStampedTracefAux("station %s not found in station list, could be failed connect", FormatID(id));
        return;
    }
    // Copied because `found` points into the list that is shortened next.
    const StationInfo station = *found;
    std::erase_if(mMatch->stations, [id](const StationInfo& one) { return one.id == id; });
    // With the station off the list its players are no longer found, which is how their seats
    // become free.
    UpdateSlotInfo();
    Publish();
    RemovePlayers(station, DescribeRemoval(reason));
}

void MatchInternal::OnPeerRemoved(StationId id, const SessionOperationInfo& reason)
{
    // A peer missing here is no reason to stop, as its station may still be in the match.
    if (std::erase(mPeers, id) == 0)
    {
        dbTimeStampedTracefAux("peer %s not found in peer list, could be host migration or failed connect",
                               FormatID(id));
    }
    if (mMatch)
    {
        RemoveStation(id, reason);
    }
    if (mPeers.empty() && !IsSessionAlive())
    {
        DestroyMatchInfo();
    }
}

void MatchInternal::PeerRemoveAll()
{
    dbTimeStampedTracefAux("PeerRemoveAll - flushing local session peer data");
    mSession.Reset({MatchCode::Local, "MatchInternal::PeerRemoveAll"});
    // The local station last, as when the session tells it.
    std::ranges::stable_partition(mPeers, [this](StationId id) {
        // Unknown stations count as not local. Peers in the order local, B, C become B, C, local,
        // and the others keep their order.
        const StationInfo* station = mMatch ? mMatch->FindStation(id) : nullptr;
        return !station || !station->isLocal;
    });
    while (!mPeers.empty())
    {
        // Takes the peer off the list, which is what ends the loop, and announces its players as
        // in a normal departure.
        OnPeerRemoved(mPeers.front(), {});
    }
    // Needed if there were no peers; otherwise the match may be gone already, and the call does
    // nothing.
    DestroyMatchInfo();
}

void MatchInternal::LeaveMatchInternal()
{
    // Reading clears the mark, so that the leave request goes out once, although both
    // DisconnectAsync and DestroyMatchInfo come through here.
    if (std::exchange(mMatch->mustLeaveService, false))
    {
        StartRequest(mServices.advertisement->CreateLeaveAdvertisementAsync(*mMatch));
    }
    else
    {
        dbTimeStampedTracefAux("LeaveMatchInternal - no action taken, needLeave=%d, service=%d", 0,
                               mMatch->service);
    }
}

void MatchInternal::DestroyMatchInfo()
{
    if (mMatch)
    {
        LeaveMatchInternal();
        dbTimeStampedTracefAux("Destroyed Matchinfo");
        mMatch.reset();
    }
}

// Leaves the session without blocking. The first Step asks session and service to let go; the
// later ones return true to be called again until the leave request is finished and the session is
// dead. Then PeerRemoveAll clears peers and match, and false ends the job. It holds a reference to
// the lobby, which has to outlive it.
class MatchInternal::DisconnectAsync : public AsyncJob
{
public:
    static constexpr char Name[] = "DisconnectAsync";

    explicit DisconnectAsync(MatchInternal& lobby) : AsyncJob(Name), mLobby(lobby) {}

    bool Step() override
    {
        if (!std::exchange(mHasBegun, true))
        {
            return Begin();
        }
        if (IsRequestRunning(AdvertisementService::LeaveJobName) || mLobby.IsSessionAlive())
        {
            return true;
        }
        mLobby.PeerRemoveAll();
        return false;
    }

private:
    bool Begin()
    {
        // Passes itself along so that it isn't taken for the other job it looks for.
        if (IsRequestRunning(Name, this))
        {
            dbTimeStampedTracefAux("Disconnect process already running");
            return false;
        }
        if (!mLobby.IsSessionAlive())
        {
            dbTimeStampedTracefAux("Disconnect process - nothing to do");
            return false;
        }
        mLobby.mSession.Disconnect({MatchCode::Local, "User_Disconnect"});
        if (mLobby.mMatch)
        {
            // Done while the match still exists. The mark is then cleared, and DestroyMatchInfo
            // won't send a second request.
            mLobby.LeaveMatchInternal();
        }
        return true;
    }

    MatchInternal& mLobby;
    bool mHasBegun = false;
};

void MatchInternal::Disconnect()
{
    if (InvitationInterface* invitations = NetworkManager::Get()->GetInvitationInterface())
    {
        invitations->CancelInvitationsOfKind(InvitationInfo::Game);
    }
    // Calling this twice is allowed: the second job ends in Begin when it finds the first.
    StartRequest(std::make_unique<DisconnectAsync>(*this));
}

bool MatchInternal::IsDisconnecting()
{
    return IsRequestRunning(DisconnectAsync::Name);
}

// A new host

void MatchInternal::OnHostMigration(const PeerHostMigrationEvent& event)
{
    // Events are queued, so this one may arrive after the session it speaks of. Acting on it would
    // change a match that is being left or is over.
    if (!IsSessionConnected())
    {
        dbTimeStampedTracefAux(
            "MatchInternal::OnHostMigration - Got a queued migration event out of game, ignoring");
        return;
    }
    if (IsDisconnecting())
    {
        dbTimeStampedTracefAux(
            "MatchInternal::OnHostMigration - Got a queued migration event while disconnecting, ignoring");
        return;
    }
    if (event.previousHost.isLocal)
    {
        dbTimeStampedTracefAux(
            "MatchInternal::OnHostMigration - Somebody is claiming we're no longer host, how can this be");
    }
    const auto newHost = StationId(event.newHost.id);
    // If we can't take over, the match has no usable host here, so we leave and send no event.
    if (mSession.IsHost() && !TakeOverHosting(GetLocalStationID()))
    {
        Disconnect();
        return;
    }
    if (mMatch && !mSession.IsHost())
    {
        MarkStations();
        // The new host may have noticed first; what he sent then was refused here. This makes him send again.
        if (const StationInfo* local = mMatch->FindStation(GetLocalStationID()))
        {
            ReportStationValue(local->stationValue);
        }
    }
    StationInfo station;
    GetStation(newHost, station);
    DispatchEvent(HostMigrationEvent(StationId(event.previousHost.id), newHost, station));
}

bool MatchInternal::TakeOverHosting(StationId local)
{
    dbTimeStampedTracefAux(
        "MatchInternal::OnHostMigration - Hosting has migrated to us, updating match info");
    if (!mMatch)
    {
        dbTimeStampedTracefAux("MatchInternal::OnHostMigration - no match info, disconnecting");
        return false;
    }
    // The match names its host by user and not by station, so a station without players can't take
    // over.
    const StationInfo* station = mMatch->FindStation(local);
    if (!station || station->players.empty())
    {
        dbTimeStampedTracefAux("MatchInternal::OnHostMigration - %s station %s, disconnecting",
                               station ? "no players on" : "migration to unknown", FormatID(local));
        return false;
    }
    // Set before Publish, so that the description sent out names the new host.
    mMatch->host = station->players.front().user;
    UpdateSlotInfo();
    Publish();
    return true;
}

}
