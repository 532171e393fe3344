// The automatch form's search, from the click to the start of the match.

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OstraOnlineTabs.h"
#include "frontend/online/automatch/AutoMatchForm.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/fault/Assert.h"
#include "match/setup/MatchSettings.h"

namespace
{
using SlotType = Net::SlotInfo::Type;

// Runs the search through the automatch interface and carries the players who were found into the
// match. A click starts or stops the polling, and the poll's events feed pool sizes and waiting
// time to the status panels. When a poll completes, the host starts at once, or for an operation
// first rearranges the seats and waits until all are ready, while clients wait and report
// themselves ready. The flags in mVisit link these steps: isMatchConfigured marks the wait,
// isRestartPending asks for a new search, and isStarting marks the launch.
bool IsPlayerReady(const Net::PlayerInfo& player)
{
    return player.slot.isReady;
}

/// The search seats the teams one behind the other; an operation has the second one from seat 4 on.
void MoveSecondTeam(uint32_t teamSize)
{
    Net::MatchInterface& match = Lobby::GetMatch();
    // A copy from before the first move, so each seat is read as the search filled it, whatever
    // the calls below have changed since.
    const std::vector<Net::SlotInfo> seats = Lobby::GetMatchInfo().slots;
    // From the last seat down, so that no target still holds a player who has yet to move. With
    // three a side, 5 goes to 6, then 4 to 5, then 3 to 4.
    for (uint32_t i = teamSize; i-- > 0;)
    {
        const Net::SlotInfo& from = seats[teamSize + i];
        const uint32_t to = Lobby::TeamSize + i;
        const auto describe = [&] {
            match.SetSlot(to, SlotType::Human, from.team, from.side, from.army, from.rankLevel,
                          &from.customData);
        };
        // The target is described before the swap and once more after it, so it ends with the
        // moving player's side, army, rank and custom data whatever the swap itself brought along.
        describe();
        match.SwapSlots(teamSize + i, to);
        describe();
    }
}

/// The last seat of each team goes to the computer; those between it and the players stay open.
void AddComputerPartners(uint32_t teamSize)
{
    constexpr uint8_t normalLevel = 1;
    const std::vector<Net::SlotInfo> seats = Lobby::GetMatchInfo().slots;
    // With two a side, place 2 stays open and place 3 gets the computer, in both teams. Full teams
    // skip the loop.
    for (uint32_t place = teamSize; place < Lobby::TeamSize; ++place)
    {
        const bool isLast = place == Lobby::TeamSize - 1;
        for (const uint32_t first : {0u, Lobby::TeamSize})
        {
            // The first seat of each team lends its team and side. The second team must already be
            // at its new place for this.
            const Net::SlotInfo& model = seats[first];
            Lobby::GetMatch().SetSlot(first + place, isLast ? SlotType::Computer : SlotType::Human,
                                      model.team, model.side, model.side != 0 ? 1 : 0,
                                      isLast ? normalLevel : 0);
        }
    }
}
}

// A team that is being made or dissolved blocks every change. Otherwise the answer is yes without
// a search, and during one it depends on how far the match has come.
bool AutoMatchForm::CanChangeSearch() const
{
    Net::AutomatchInterface& automatch = GetAutomatch();
    if (automatch.IsCreatingTeam() || automatch.IsDestroyingTeam())
    {
        return false;
    }
    if (!automatch.IsPolling())
    {
        return true;
    }
    Net::MatchInterface& match = Lobby::GetMatch();
    // The connection may not be half made or half closed, and a single ready player is enough to
    // fix the search. Players are asked for only in a connected match.
    return !match.IsJoining() && !match.IsDisconnecting() &&
           !(match.IsConnected() && std::ranges::any_of(Lobby::GetPlayers(), IsPlayerReady));
}

bool AutoMatchForm::CanStartSearch() const
{
    // Stricter than CanChangeSearch, which also allows a running search to be stopped.
    return CanChangeSearch() && !GetAutomatch().IsPolling() && IsTeamReady();
}

bool AutoMatchForm::IsLaunching() const
{
    // These flags hold what the form already knows. Without them, the state of the match and the
    // local player's readiness decide.
    if (mVisit.isStarting || mVisit.isMatchConfigured)
    {
        return true;
    }
    return FEOnline::IsInMatch() && (Lobby::GetMatchInfo().state == Net::MatchInfo::State::Started ||
                                     IsPlayerReady(Lobby::GetLocalPlayer()));
}

void AutoMatchForm::OnSearchClicked()
{
    if (GetAutomatch().IsPolling())
    {
        StopAutoMatching();
    }
    else
    {
        StartAutoMatching();
    }
}

void AutoMatchForm::StartAutoMatching()
{
    SaveSettings();
    ResetSearchDisplay();
    // With a number kept from an earlier match, MonitorConfiguredMatch would hold back the ready
    // sign until the new match's change number had caught up.
    mVisit.acknowledgedRevision = 0;
    mVisit.isMatchConfigured = false;

    // The leader's own army comes first, then one entry for each member who has told his. The
    // leader's mMemberRequests leaves himself out, so nobody is listed twice.
    std::vector<Net::AutomatchRaceSelection> races{{FEOnline::GetLocalUserId(), uint8_t(GetSelectedArmy())}};
    for (const AutomatchMemberRequest& request : mMemberRequests)
    {
        races.push_back({request.user, request.army});
    }
    if (GetAutomatch().StartPolling(uint8_t(GetSelectedMatchType()), races, mMaps.GetMapsToAvoid(),
                                    MatchSetupHelpers::BuildDefaultSettings()))
    {
        // Cleared only once polling has begun, so a failed attempt leaves a pending restart
        // pending.
        mVisit.isRestartPending = false;
    }
}

bool AutoMatchForm::StopAutoMatching()
{
    // Asked before the calls below end the search. OnPartyChanged uses the answer to decide
    // whether the team is told.
    const bool wasPolling = GetAutomatch().IsPolling();
    Lobby::GetMatch().Disconnect();
    GetAutomatch().StopPolling();
    return wasPolling;
}

// How it is going -------------------------------------------------------------------------------------------

std::vector<AutoMatchStatusPanel*> AutoMatchForm::GetStatusPanels()
{
    std::vector panels{&mStatus};
    // Any other kind of tab bar gives null here, and only the form's own panel is used.
    if (auto* tabs = dynamic_cast<OstraOnlineTabs*>(GetFrontEnd()->GetTabBar()))
    {
        panels.push_back(&tabs->GetStatusPanel());
    }
    return panels;
}

void AutoMatchForm::ResetSearchDisplay()
{
    mEstimatedWait = -1;
    mSearchTimer.Reset();
    // Lets UpdateSearchProgress play the sound again for the next match that is found.
    mVisit.hasPlayedFoundSound = false;
    for (AutoMatchStatusPanel* panel : GetStatusPanels())
    {
        panel->Reset();
    }
}

void AutoMatchForm::UpdateSearchTimes()
{
    if (!GetAutomatch().IsPolling())
    {
        return;
    }
    for (AutoMatchStatusPanel* panel : GetStatusPanels())
    {
        panel->SetEstimatedTime(mEstimatedWait);
        panel->SetElapsedTime(int(mSearchTimer.PeekDeltaTime()));
    }
}

void AutoMatchForm::SetSearchProgress(int found, int joined, int ready, int total, int textId)
{
    for (AutoMatchStatusPanel* panel : GetStatusPanels())
    {
        panel->SetProgress(found, joined, ready, total);
        panel->GetStatusLabel().SetText(Localizer::GetString(textId));
    }
}

void AutoMatchForm::UpdateSearchProgress()
{
    constexpr int searching = 559223, connecting = 559058, waitingForOthers = 559222, allHere = 559224;
    Net::AutomatchPartySettings settings;
    Net::AutomatchInfo info;
    GetAutomatch().GetStatus(settings, info);
    // Two teams of three make a total of 6.
    const int total = settings.teamCount * settings.playersPerTeam;
    const bool isPolling = GetAutomatch().IsPolling();

    Net::MatchInterface& match = Lobby::GetMatch();
    if (!match.IsConnected() || match.IsJoining() || match.IsDisconnecting())
    {
        // The cap comes before the multiplication and keeps the product small: with a team size of
        // 2, a matchCount of 3 gives 6, and one of 1000 gives 2 * 255 = 510.
        const auto found =
            int(ArrangedTeamSize(settings.matchType) * std::min<uint32_t>(info.matchCount, 255));
        if (!isPolling)
        {
            // Without a search nothing counts as found, whatever GetStatus has filled in.
            SetSearchProgress(0, 0, 0, 1, searching);
        }
        else if (match.IsJoining())
        {
            // While joining, everyone counts as found, but only the local player as joined.
            SetSearchProgress(total, 1, 0, total, connecting);
        }
        else
        {
            SetSearchProgress(found, 0, 0, total, searching);
        }
        return;
    }
    const std::vector<Net::PlayerInfo> players = Lobby::GetPlayers();
    const int count = int(players.size());
    if (!isPolling)
    {
        // The poll has ended and the connection still stands, so everyone present counts as found,
        // joined and ready.
        SetSearchProgress(count, count, count, count, allHere);
    }
    else if (count < total)
    {
        // Readiness is shown as 0 until the last player is here.
        SetSearchProgress(total, count, 0, total, waitingForOthers);
    }
    else
    {
        SetSearchProgress(count, count, int(std::ranges::count_if(players, IsPlayerReady)), total, allHere);
        // This branch is reached again on later updates. The exchange lets the sound through only
        // the first time after ResetSearchDisplay.
        if (!std::exchange(mVisit.hasPlayedFoundSound, true))
        {
            UIFrontEnd::PlayAutomatchFoundSound();
        }
    }
}

void AutoMatchForm::OnPollResult(const Net::AutomatchInfo& info)
{
    constexpr uint32_t limit = UINT16_MAX; // of what is believed
    int allied = 0, axis = 0, random = 0;
    for (const Net::AutomatchPoolEntry& entry : info.entries)
    {
        // The pools of other match types are left out of both the sums and the estimate.
        if (int(entry.matchType) != GetSelectedMatchType())
        {
            continue;
        }
        const int side = FEHelpers::RaceToSide(int(entry.race));
        int& pool = side == 0 ? allied : side == 1 ? axis : random;
        // Added in 64 bits and then capped, so a huge count can't overflow: 65000 + 1000 gives
        // 65535.
        pool = int(std::min<uint64_t>(uint64_t(pool) + entry.playerCount, limit));
        // The last matching entry sets the estimate. When none matches, the earlier one stays.
        mEstimatedWait = int(entry.estimatedWait);
        UpdateSearchTimes();
    }
    for (AutoMatchStatusPanel* panel : GetStatusPanels())
    {
        panel->SetPoolSizes(allied, axis, random);
    }
}

// Events ----------------------------------------------------------------------------------------------------

void AutoMatchForm::OnAutomatchEvent(const Net::AutomatchEvent& event)
{
    if (event.As<Net::AutomatchPollStartedEvent>())
    {
        std::ranges::for_each(GetStatusPanels(), &AutoMatchStatusPanel::MarkPollStarted);
    }
    else if (const auto* poll = event.As<Net::AutomatchPollEvent>())
    {
        OnPollResult(poll->info);
    }
    else if (event.As<Net::AutomatchPollCompleteEvent>() && event.success)
    {
        OnMatchFound();
    }
    else if (event.As<Net::AutomatchDestroyPartyEvent>() && IsActive() && !IsLaunching())
    {
        // A dissolved team sends the player out of the screen, except during a launch, when teams
        // dissolve as a matter of course.
        CancelAutoMatching();
    }
    else if (event.As<Net::GetAutomatchMapsEvent>())
    {
        OnMapsFetched();
    }
    else if (const auto* added = event.As<Net::AutomatchPartyMemberAddedEvent>())
    {
        OnMemberAdded(added->user);
    }
    else if (const auto* removed = event.As<Net::AutomatchPartyMemberRemovedEvent>())
    {
        OnMemberRemoved(removed->user, removed->reason);
    }
    else if (const auto* sent = event.As<Net::AutomatchSendPartyTextEvent>())
    {
        mChatHistory.AddChatEntry(sent->text, sent->sender.name, ChatHistoryPanel::ToEveryone);
    }
    else if (const auto* heard = event.As<Net::AutomatchReceivedPartyTextEvent>())
    {
        mChatHistory.AddChatEntry(heard->text, heard->sender.name, ChatHistoryPanel::ToEveryone);
        // Only what others write flashes the tab. The player's own line, added above, doesn't.
        FlashGameTab();
    }
    else if (const auto* data = event.As<Net::AutomatchReceivedPartyDataEvent>())
    {
        OnPartyData(data->sender, data->data);
    }
}

void AutoMatchForm::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    if (!IsActive())
    {
        return;
    }
    if (event.As<Net::GetPingEvent>())
    {
        dbTimeStampedTracefAux("AutoMatchFrom - got AET_GetPing");
        // The rows are given their members again, which brings them the new ping even if the team
        // is the same.
        RefreshTeamList();
    }
    if (!event.As<Net::JoinEvent>() && !event.As<Net::HostEvent>())
    {
        return;
    }
    if (!event.success)
    {
        dbTimeStampedTracefAux("AutoMatchForm - failed to connect to game");
    }
    else if (GetAutomatch().IsPolling())
    {
        dbTimeStampedTracefAux("AutoMatchForm - completed connection to game successfully");
        Net::AutomatchPartySettings settings;
        Net::AutomatchInfo info;
        GetAutomatch().GetStatus(settings, info);
        // The match type comes from the running search, not from the list on the screen.
        Lobby::GetMatch().ReportStationValue(GetMatchTypeFrameTime(settings.matchType));
    }
}

// Into the match --------------------------------------------------------------------------------------------

void AutoMatchForm::OnMatchFound()
{
    // Without an arbitrator the form isn't set up, and once the start is under way a second one
    // must not follow.
    if (!mArbitrator || mVisit.isStarting)
    {
        return;
    }
    if (!Lobby::GetMatch().IsHost())
    {
        dbTimeStampedTracefAux(
            "AutoMatchForm - automatch successful as Client, waiting for host start message");
        // From here MonitorConfiguredMatch takes over and reports this client ready.
        mVisit.isMatchConfigured = true;
        return;
    }
    const size_t players = Lobby::GetPlayers().size(), seats = Lobby::GetMatchInfo().slots.size();
    if (players != seats)
    {
        dbTimeStampedTracefAux("Players size %u does not match slot size %u", players, seats);
    }
    dbTimeStampedTracefAux("AutoMatchForm - auto match successful as Host, just need to wait for metadata");
    ConfigureMatchAsHost();
    // The flag is still clear unless the match is an operation. An operation is started by
    // MonitorConfiguredMatch, once all are ready.
    if (!mVisit.isMatchConfigured)
    {
        mArbitrator->StartNow();
    }
}

/// Only operations need it.
void AutoMatchForm::ConfigureMatchAsHost()
{
    const int matchType = GetSelectedMatchType();
    if (FEHelpers::GetGameModeOperation(FEHelpers::MatchTypeToCategory(matchType)) == 0)
    {
        return;
    }
    mVisit.isMatchConfigured = true;
    // The seats must exist before the second team can move to the upper half.
    Lobby::GetMatch().SetMaxPlayers(Lobby::SeatCount);
    Assert(Lobby::GetMatchInfo().slots.size() == Lobby::SeatCount);
    // The order matters. With two a side, the second team sits on seats 2 and 3 at first, and
    // AddComputerPartners would overwrite it there.
    MoveSecondTeam(MatchTypeTeamSize(matchType));
    AddComputerPartners(MatchTypeTeamSize(matchType));

    // Starts from the match's present settings, so that only the start locations are changed.
    MatchSettings settings(Lobby::GetMatchInfo().settings);
    settings.SetOption(MatchSettings::StartingLocations, MatchSettings::FixedLocations);
    Lobby::GetMatch().SetKey(settings.ToString());
}

void AutoMatchForm::MonitorConfiguredMatch()
{
    Net::MatchInterface& match = Lobby::GetMatch();
    const Net::MatchInfo info = Lobby::GetMatchInfo();
    // Once the connection is lost or the match has started, there is nothing left to watch.
    if (!match.IsConnected() || info.state == Net::MatchInfo::State::Started)
    {
        // Two a side must still be 4 people; the computer partners are not part of this number.
        mVisit.isMatchConfigured = false;
    }
    else if (Lobby::GetPlayers().size() != 2 * MatchTypeTeamSize(GetSelectedMatchType()))
    {
        dbTimeStampedTracefAux(
            "AutoMatchForm - A player has left after our match was completely setup. Start "
            "over from scratch.");
        mVisit.isMatchConfigured = false;
        match.Disconnect();
        // A lone player or the leader searches again. Other members wait for their leader to do
        // so.
        mVisit.isRestartPending = !IsTeamMode() || IsLeader();
    }
    else if (match.IsHost())
    {
        if (MatchSetupHelpers::AllPlayersReady())
        {
            mArbitrator->StartNow();
        }
    }
    else if (const Net::PlayerInfo player = Lobby::GetLocalPlayer();
             !IsPlayerReady(player) && info.changeNumber >= mVisit.acknowledgedRevision)
    {
        // Repeated when a later change has taken the readiness away: acknowledged at 5, a client
        // who is no longer ready at 6 reports again. A state older than the acknowledged one is
        // passed over.
        match.SetReady(player.user, true);
        mVisit.acknowledgedRevision = info.changeNumber;
    }
}

void AutoMatchForm::OnGameStarting(const MatchStartRecord& record)
{
    dbTimeStampedTracefAux("AutoMatchForm - Starting game");
    mVisit.isMatchConfigured = mVisit.isRestartPending = false;
    // The launch is requested only if the record could be turned into game info. Otherwise
    // hasStartFailed keeps the failure for later handling.
    mVisit.isStarting = MatchSetupHelpers::PopulateGameInfo(record);
    mVisit.hasStartFailed = !mVisit.isStarting; // the arbitrator, which calls, can't be deleted here
    if (mVisit.isStarting)
    {
        GetFrontEnd()->SetRequest(UIFrontEnd::StartMatch);
    }
}
