/*
 * Runs the automatch search of a team, from the leader's request through regular polls to the
 * moment when the players have met in a lobby. Public calls and notices mostly set local state;
 * Step then acts on it, one piece at a time, and holds back while a request to the service is
 * under way. The id, the polling flag and the stop flag together describe the search: the id comes
 * with the service's answer, the polling flag tells whether the search is still wanted, and the
 * stop flag asks Step to end it at the service. Where a request can't be started, its answer
 * method is called directly with a failure, so both cases clean up in one place.
 */
#include "net/features/matchmaking/AutomatchInternal.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"
#include "net/core/Clock.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/IdText.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/lobby/MatchInternal.h"
#include "net/online/Requests.h"

// The search: how it begins, is kept alive at the service, and ends.

namespace Net
{

AutomatchInternal& AutomatchInternal::Get()
{
    return GetImplementation<AutomatchInternal>(NetworkManager::Get()->GetAutomatchInterface());
}

namespace
{
// Shortest time between two polls. Step does the check, so the real gap can be longer: after a
// poll at second 100 the next is due from second 121 on.
constexpr int64_t PollSeconds = 21;
}

// The map cache calls back through this object to fetch its batches, and the lobby gets a
// reference to it, so the object must stay where it is until the destructor has taken it off the
// lobby's list.
AutomatchInternal::AutomatchInternal(const Neighbours& neighbours)
    : AsyncJob("AutomatchInternal"), mService(neighbours.service), mAccount(neighbours.account),
      mChat(neighbours.chat), mLeaderboards(neighbours.leaderboards),
      mAdvertisements(neighbours.advertisements), mLobby(neighbours.lobby), mMaps([this](Cache::Batch batch) {
          return mService.CreateGetAutomatchMapAsync(mMaps, std::move(batch));
      })
{
    dbTimeStampedTracefAux("AutomatchInternal: Instantiating");
    mLobby.AddMatchmaker(*this);
}

AutomatchInternal::~AutomatchInternal()
{
    dbTimeStampedTracefAux("AutomatchInternal: Fade to black");
    mLobby.RemoveMatchmaker(*this);
}

NamedUserID AutomatchInternal::GetLocalUser()
{
    UserInfo user;
    mAccount.GetLocalUser(LocalController, user);
    return {user.id, user.name};
}

// Requests are recognised by their job names, so a new kind of service request has to be added to
// this list if Step is to wait for it.
bool AutomatchInternal::IsBusy(bool report)
{
    for (const char* job : {AutomatchService::StartJobName, AutomatchService::StopJobName,
                            AutomatchService::PollJobName, AutomatchService::CreatePartyJobName,
                            AutomatchService::UpdateStatusJobName, AutomatchService::DestroyPartyJobName})
    {
        if (IsRequestRunning(job))
        {
            if (report)
            {
                dbTimeStampedTracefAux("AutomatchInternal::IsBusy - Returning busy because we're running %s",
                                       job);
            }
            return true;
        }
    }
    return false;
}

uint64_t AutomatchInternal::GetLobbyMatchID()
{
    const MatchInfo* match = mLobby.GetDescription();
    return match ? match->matchId : AdvertisementInfo::NoMatch;
}

// The branches only choose what is logged. The result comes from IsIdle alone, so a lobby that is
// busy in some other way also counts as in use, without a trace line.
bool AutomatchInternal::IsLobbyInUse(const char* operation)
{
    if (mLobby.IsConnected())
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal - already in a game (mid=%s) according to IsConnected, ignoring",
            FormatID(GetLobbyMatchID()));
    }
    else if (mLobby.IsJoining())
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::%s - already starting a game according to IsConnecting, ignoring", operation);
    }
    else if (mLobby.IsDisconnecting())
    {
        dbTimeStampedTracefAux("AutomatchInternal::%s - in the middle of a disconnect, ignoring", operation);
    }
    return !mLobby.IsIdle();
}

// Wider than the polling flag: it also holds while the start request has no id yet, and after
// StopPolling until the service has answered.
bool AutomatchInternal::IsPolling()
{
    return mSearch.id != NoId || mSearch.isPolling || IsRequestRunning(AutomatchService::StartJobName) ||
           IsRequestRunning(AutomatchService::StopJobName);
}

// The settings are filled whenever there is a team, even without a search, but info is left
// untouched unless the result is true.
bool AutomatchInternal::GetStatus(AutomatchPartySettings& settings, AutomatchInfo& info)
{
    const bool isInTeam = IsInTeam(), isSearching = isInTeam && IsPolling();
    settings = isInTeam ? mSearch.settings : AutomatchPartySettings();
    if (isSearching)
    {
        info = mSearch.info;
    }
    return isSearching;
}

void AutomatchInternal::GetMaps(std::vector<AutomatchMap>& maps)
{
    maps.clear();
    if (mAccount.IsLoggedIn(LocalController))
    {
        maps = mMaps.Lookup().maps;
    }
}

// Beginning and end

void AutomatchInternal::Reset()
{
    // Clears the local state without telling the service. If a start request is still under way,
    // its answer finds the polling flag off and asks for the stop itself.
    mSearch = {};
    mTeam = {};
    mOrder.reset();
    mTeamData.clear();
}

// Shared by the leader and by members who hear of his search. The time of the last poll is kept,
// so a search that begins 5 seconds after the previous one's poll waits 16 more seconds for its
// own first poll.
void AutomatchInternal::BeginSearch(uint8_t matchType)
{
    AutomatchPartySettings& settings = mSearch.settings;
    settings.matchType = matchType;
    settings.team = settings.side = settings.army = SlotPreferences::Any;
    settings.teamCount = 2;
    if (MatchType::IsAutomatch(matchType))
    {
        settings.playersPerTeam = uint8_t(MatchType::GetPlayersOnSide(matchType));
    }
    mSearch.isPolling = true;
    mSearch.mustStop = false;
    mOrder.reset();
}

// Settings and info stay as they are, and OnCompleteWithSuccess counts on that when it reports the
// settings afterwards.
void AutomatchInternal::EndSearch()
{
    mSearch.id = NoId;
    mSearch.isPolling = false;
    mOrder.reset();
}

bool AutomatchInternal::StartPolling(uint8_t matchType, const std::vector<AutomatchRaceSelection>& races,
                                     const std::vector<std::u16string>& vetoedMaps, const std::string& key)
{
    // Both are tested because they don't end together: after StopPolling the flag is off, but the
    // id remains until the service has dropped the search.
    if (mSearch.isPolling || mSearch.id != NoId)
    {
        dbTimeStampedTracefAux("AutomatchInternal::StartPolling - Automatch id=%d already %s",
                               int32_t(mSearch.id), mSearch.isPolling ? "polling" : "active");
        return false;
    }
    if (IsCreatingTeam() || IsRequestRunning(AutomatchService::StartJobName))
    {
        dbTimeStampedTracefAux("AutomatchInternal::StartPolling - Create Automatch already in progress");
        return false;
    }
    if (IsLobbyInUse("StartPolling"))
    {
        return false;
    }
    if (!IsTeamLeader())
    {
        dbTimeStampedTracefAux("AutomatchInternal::StartPolling - Not the party leader, ignoring");
        return false;
    }
    MatchInfo game = DescribeGame();
    game.matchType = matchType;
    // The request describes a game with one slot for each seat, so the size has to be set before
    // it is created.
    game.slots.resize(CountSeats());
    mAdvertisements.GetVersionInfo(game.modInfo);
    // A negative result means that the request didn't start and no answer will come, so the
    // failure is handled here.
    if (StartRequest(mService.CreateStartPollingAsync(game, races, vetoedMaps)) < 0)
    {
        OnStartAsync(NoId, false, nullptr);
        return false;
    }
    dbTimeStampedTracefAux("AutomatchInternal::StartPolling - queued CreateAutomatch");

    // Has to come before the lines below, since it sets army and side back to Any. They stay that
    // way if the local player has no entry in the races.
    BeginSearch(matchType);
    mSearch.settings.vetoedMaps = vetoedMaps;
    mSearch.settings.key = key;
    if (const auto own = std::ranges::find(races, GetLocalUser().id, &AutomatchRaceSelection::user);
        own != races.end())
    {
        mSearch.settings.army = own->army;
        mSearch.settings.side = own->side;
    }
    WithdrawInvitations();
    return true;
}

void AutomatchInternal::StopPolling()
{
    if (!IsTeamLeader())
    {
        dbTimeStampedTracefAux("AutomatchInternal::StopPolling - Not the party leader, ignoring StopPolling");
        return;
    }
    if (!mSearch.isPolling)
    {
        dbTimeStampedTracefAux("AutomatchInternal - Stop polling called while inactive");
        return;
    }
    if (mLobby.IsConnected())
    {
        // Once the local player is ready in the lobby, the start of the game is being settled and
        // the search can't be withdrawn any more.
        if (PlayerInfo player; mLobby.GetPlayer(GetLocalUser().id, player) && player.slot.isReady)
        {
            dbTimeStampedTracefAux(
                "AutomatchInternal - StopPolling - unable to stop polling, negotiating game start");
            return;
        }
        dbTimeStampedTracefAux("AutomatchInternal - StopPolling - stoping while connected");
        mLobby.Disconnect();
    }
    dbTimeStampedTracefAux(
        "AutomatchInternal - StopPolling() called, delisting ourselves, nobody find me anymore!");
    // This only notes the wish. Step sends the request as soon as none is running, which also
    // covers a stop while the start is still under way and there is no id to name.
    mSearch.isPolling = false;
    mSearch.mustStop = true;
}

void AutomatchInternal::OnCompleteWithSuccess()
{
    if (!mSearch.isPolling)
    {
        return;
    }
    dbTimeStampedTracefAux("AutomatchInternal::OnCompleteWithSuccess - All players in session and ready, "
                           "automatch process complete");
    EndSearch();
    DispatchEvent(AutomatchPollCompleteEvent(AutomatchPollCompleteEvent::Found, mSearch.settings));
}

// The step

bool AutomatchInternal::Step()
{
    // The service forgets team and search with the connection, even when the login comes back by itself.
    if (!mAccount.IsLoggedIn(LocalController) || !mAccount.IsConnected())
    {
        // The lobby is left only if the search led there. This has to be tested before Reset
        // clears the flag.
        if (mSearch.isPolling && mLobby.IsConnected())
        {
            mLobby.Disconnect();
        }
        Reset();
        mEarlyWhispers.clear();
        return true;
    }
    // The list is emptied before the whispers are announced, so one that arrives during an
    // announcement waits for the next step and doesn't disturb the loop.
    std::ranges::for_each(std::exchange(mEarlyWhispers, {}),
                          [this](const TeamWhisper& whisper) { AnnounceWhisper(whisper); });
    if (IsBusy())
    {
        return true;
    }
    // A wish to stop or leave goes before the search. While the lobby is joining or disconnecting,
    // neither idle nor connected, the search waits.
    if (mSearch.mustStop || mTeam.mustLeave)
    {
        StartPendingRequests();
    }
    else if (mSearch.isPolling && (mLobby.IsIdle() || mLobby.IsConnected()))
    {
        ContinueSearch();
    }
    return true;
}

void AutomatchInternal::StartPendingRequests()
{
    // The flag is cleared even if there is no id, so a stop is tried once. If the request can't be
    // started, NoId makes the answer method end the search locally. The stop goes out before the
    // team is left.
    if (std::exchange(mSearch.mustStop, false) && mSearch.id != NoId &&
        StartRequest(mService.CreateStopPollingAsync(mSearch.id)) < 0)
    {
        OnStopPollingAsync(NoId);
    }
    if (std::exchange(mTeam.mustLeave, false))
    {
        LeaveTeamAtService();
    }
}

void AutomatchInternal::ContinueSearch()
{
    const int64_t now = GetSteadySeconds();
    // An order goes first, then a poll that is due, and settling in fills the steps between. A
    // poll therefore goes on in the lobby too, which is how OnPollAsync notices that the service
    // has chosen another match.
    if (mOrder)
    {
        FollowOrder();
    }
    else if (!mSearch.lastPoll || now - *mSearch.lastPoll >= PollSeconds)
    {
        // Noted before the call, so the interval counts from the start of a poll and not from its
        // answer.
        mSearch.lastPoll = now;
        if (StartRequest(mService.CreatePollAutomatchAsync(mSearch.id)) < 0)
        {
            OnPollAsync(false, nullptr);
        }
    }
    else if (mLobby.IsConnected())
    {
        SettleIn();
    }
}

// What the service answers

void AutomatchInternal::OnStartAsync(uint64_t automatchId, bool succeeded, const AutomatchInfo* info)
{
    // A failure brings no info, so the pointer may be read only below this block.
    if (!succeeded)
    {
        dbTimeStampedTracefAux(
            "AutomatchInternal::OnStartAsync - unable to start automatch (server failure?)");
        EndSearch();
        return;
    }
    // From here on the id can be named in polls and in the stop request. If the search was called
    // off meanwhile, the flag set below makes the next free step send that stop.
    mSearch.id = automatchId;
    mSearch.info = *info;
    mSearch.mustStop = !mSearch.isPolling; // also when the team has gone meanwhile
    dbTimeStampedTracefAux("AutomatchInternal - started automatch id = %s", FormatID(automatchId));
    DispatchEvent(AutomatchPollEvent(mSearch.settings, *info));
}

void AutomatchInternal::OnPollAsync(bool succeeded, const AutomatchInfo* info)
{
    // The game may have started while the call was under way: the service knows no search then.
    if (mSearch.id == NoId)
    {
        return;
    }
    if (!succeeded)
    {
        dbTimeStampedTracefAux("AutomatchInternal - OnPollAsync failure, automatch id = %s",
                               FormatID(mSearch.id));
        EndSearch();
        mLobby.Disconnect();
        return;
    }
    mSearch.info = *info;
    dbTimeStampedTracefAux("AutomatchInternal - OnPollAsync success automatch id = %s, hostMatchID = %s, "
                           "poolcount = %u, matchcount = %u",
                           FormatID(mSearch.id), FormatID(info->hostMatchId), info->poolCount,
                           info->matchCount);
    DispatchEvent(AutomatchPollEvent(mSearch.settings, *info));
    // The service may have moved the search to another match: in lobby 5 with an answer that names
    // 8, lobby 5 is left. The search itself goes on, unlike after a failed poll.
    if (mLobby.IsConnected() && GetLobbyMatchID() != info->hostMatchId)
    {
        dbTimeStampedTracefAux("OnPollAsync: In matchID = %s, should be %s - leaving",
                               FormatID(GetLobbyMatchID()), FormatID(info->hostMatchId));
        mLobby.Disconnect();
    }
}

void AutomatchInternal::ReportStatus(uint64_t matchId, bool succeeded)
{
    if (StartRequest(mService.CreateUpdateStatusAsync(mSearch.id, matchId, succeeded)) < 0)
    {
        OnUpdateStatusAsync(false);
    }
}

void AutomatchInternal::OnUpdateStatusAsync(bool succeeded)
{
    // An answer that comes after the search has ended is ignored, since the lobby may by then
    // belong to something else.
    if (!succeeded && mSearch.id != NoId)
    {
        dbTimeStampedTracefAux("AutomatchInternal::OnUpdateStatusAsync - failed to update status, aborting");
        EndSearch();
        mLobby.Disconnect();
    }
}

void AutomatchInternal::OnStopPollingAsync(uint64_t automatchId)
{
    // After a failure too: the service drops a search that isn't polled, and the local state would never be
    // cleared.
    if (automatchId == mSearch.id || automatchId == NoId)
    {
        EndSearch();
    }
}

// What the service tells the members

void AutomatchInternal::OnPartyPollStart(uint64_t automatchId, uint8_t matchType)
{
    // Whoever already polls, such as the leader himself, keeps his own search and settings.
    if (mSearch.isPolling)
    {
        return;
    }
    dbTimeStampedTracefAux("OnPartyPollNotification: Leader is polling automatchID %s, matchTypeID=%d",
                           FormatID(automatchId), matchType);
    mSearch.id = automatchId;
    BeginSearch(matchType);
}

void AutomatchInternal::OnPartyPollStop(uint64_t automatchId)
{
    // The id is compared so that a late notice about an earlier search leaves the current one
    // alone.
    if (mSearch.isPolling && automatchId == mSearch.id)
    {
        dbTimeStampedTracefAux("OnPartyPollNotification: Leader stopped polling automatchID %s",
                               FormatID(automatchId));
        EndSearch();
    }
}

void AutomatchInternal::OnJoinFailureNotification(uint64_t matchId)
{
    // Neither a game that has started nor one that the player has entered by himself since.
    const MatchInfo* match = mLobby.GetDescription();
    // The description may be missing even while joining, so it is tested before it is read.
    if ((mLobby.IsConnected() || mLobby.IsJoining()) && match && match->isAutomatch &&
        match->state != AdvertisementInfo::State::Started)
    {
        dbTimeStampedTracefAux("OnJoinFailureNotification: Teammate failed to join %s, disconnecting",
                               FormatID(matchId));
        mLobby.Disconnect();
    }
    // Only an entry that is still wanted is called off; one in another state is left as it is.
    if (mEntry == Entry::Wanted)
    {
        mEntry = Entry::CalledOff;
    }
    // Dropped whether or not a lobby was left, or else ContinueSearch would follow the order in
    // its next step. Id and polling flag stay, so the search continues with the next poll.
    mOrder.reset();
}

}
