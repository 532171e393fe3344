#include "frontend/online/automatch/AutoMatchForm.h"

#include "app/config/PlayerProfileMan.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/automatch/SetupWatchers.h"
#include "frontend/setup/Lobby.h"
#include "kits/pack/SetupInterface.h"
#include "match/setup/MatchSettings.h"
#include "net/features/LeaderboardInterface.h"
#include "ui/Ranks.h"

namespace
{
constexpr const char* SettingsTable = "AutoMatch";

std::string MakeVetoKey(std::u16string_view mapName)
{
    std::string key = "Veto_";
    for (const char16_t c : mapName)
    {
        key += c < 128 && std::isalnum(c) ? char(c) : '_';
    }
    return key;
}

/// A missing value is written with its default.
int LoadNumber(LuaConfig& config, std::string_view key, uint32_t byDefault)
{
    uint32_t value = byDefault;
    if (!LCGetULong(config, key, value))
    {
        LCSetULong(config, key, byDefault);
    }
    return int(value);
}
}

Net::AutomatchInterface& AutoMatchForm::GetAutomatch()
{
    return *FEOnline::Automatch();
}

LocString AutoMatchForm::GetTitle() const
{
    return Localizer::GetString(GetAutomatch().IsPolling() ? 555160 : 555159);
}

LocString AutoMatchForm::GetSubtitle() const
{
    return Localizer::GetString(559119);
}

bool AutoMatchForm::GetScreenTipId(int& title, int& text) const
{
    title = 551014;
    text = 551015;
    return true;
}

void AutoMatchForm::BindWidgets()
{
    BindProxy(mBack, "BackButton");
    BindProxy(mSearch, "AutomatchButton");
    BindProxy(mTeamMatch, "TeamMatchButton");
    BindProxy(mCustomizeArmy, "btnCustomizeArmy");
    BindProxy(mArmies, "RaceListBox");
    BindProxy(mMatchTypes, "MatchTypeListBox");
    BindProxy(mTeamGroup, "grpTeamAutomatch");
    BindProxy(mChatGroup, "ChatGroup");
    BindProxy(mOverlay, "grpInAutoMatchOverlay");
    AddPanel(mMaps);
    AddPanel(mChatHistory);
    for (RankIconPanel& rank : mRanks)
    {
        AddPanel(rank);
    }
    BindProxy(mRankGroup, "RankGroup");
    BindProxy(mSecondRankGroup, "RankGroup_2");
    AddPanel(mStatus);
    BindProxy(mTeamList, "TeamListBox");
    BindProxy(mSend, "btnSend");
    BindProxy(mChatEntry, "txtChatEntry");

    mBack.BindButtonClicked([this](UI::Button*) { CancelAutoMatching(); });
    mSearch.BindButtonClicked([this](UI::Button*) { OnSearchClicked(); });
    mCustomizeArmy.BindButtonClicked([this](UI::Button*) { OnCustomizeArmy(); });
    mSend.BindButtonClicked([this](UI::Button*) { OnSendChat(); });
    mArmies.BindListBoxSelChanged([this](UI::ListBox*, int) { OnArmySelectionChanged(); });
    mMatchTypes->BindListBoxSelChanged([this](UI::ListBox*, int) { OnMatchTypeSelectionChanged(); });
    mMaps.SetChangedHandler([this](uint32_t, bool) { OnMapSelectionChanged(); });
    mChatEntry.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
        if (!isCancelled)
        {
            OnSendChat();
        }
    });
    mTeamMatch.Disable();
    mOverlay.Hide();
}

// Coming and going ------------------------------------------------------------------------------------------

void AutoMatchForm::BeginAutomatchSetup(SetupMode mode, const std::vector<UserId>& invitees)
{
    constexpr int title = 562070, text = 562071;
    mVisit = {};
    mTeamInfo.reset();
    RefreshMatchTypes();
    SelectMatchType(MatchType::OneAgainstOne);
    SelectArmy(FEHelpers::NoRace);
    mAreSettingsApplied = true;

    std::unique_ptr<MessageBoxStateWatch> watcher;
    if (mode == JoinParty)
    {
        watcher = std::make_unique<TeamAutomatchSetupWatcher>();
    }
    else
    {
        watcher = std::make_unique<NormalSetupWatcher>(mode == PlayNow ? std::vector<UserId>() : invitees);
    }
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(Localizer::GetString(title), Localizer::GetString(text),
                                                    MessageBoxNone, std::move(watcher), {});
}

void AutoMatchForm::OnActivate(UI::Screen*, bool isActive)
{
    mMemberRequests.clear();
    mToldMismatches.clear();
    mChatHistory.Clear();
    if (isActive)
    {
        Open();
        return;
    }
    SaveSettings();
    LeaveAutomatchParty();

    // Once all are found the search is over, and its end no longer takes the player out of the lobby.
    if (!mVisit.isStarting && FEOnline::IsInMatch() && Lobby::GetMatchInfo().isAutomatch)
    {
        Lobby::GetMatch().Disconnect();
    }
}

void AutoMatchForm::Open()
{
    mVisit = {};
    SetupFormForAutomatching();
    if (!std::exchange(mAreSettingsApplied, false))
    {
        LoadSettings();
    }
    GetFrontEnd()->SetTabEnabled(TabBarForm::Chat, true);
    GetFrontEnd()->SetTabEnabled(TabBarForm::Statistics, true);
    RefreshTeamList();
    ApplyLeadersInfo();
}

void AutoMatchForm::SetupFormForAutomatching()
{
    if (mArbitrator)
    {
        return;
    }
    RefreshMatchTypes();
    if (GetAutomatch().IsInTeam())
    {
        dbTimeStampedTracefAux("AutoMatchForm::SetupFormForAutomatching - already a party member.");
    }
    else
    {
        GetAutomatch().CreateParty();
    }
    PopulateArmyListBox(FEHelpers::NoSide);
    UpdateRanks();
    mArbitrator = std::make_unique<MatchSetupHelpers::SetupArbitrator>(
        [this](const MatchStartRecord& record) { OnGameStarting(record); },
        [](int32_t) {}); // an automatch has no countdown
    if (TabBarForm* tabs = GetFrontEnd()->GetTabBar())
    {
        tabs->SetStatusText({});
    }
    mMatchTypes.SetEnabled(IsLeader());
    GetAutomatch().SetTeamData(PlayerProfileMan::Get()->GetRewards());
}

void AutoMatchForm::LeaveAutomatchParty()
{
    GetAutomatch().LeaveParty();
    mArbitrator.reset();
    ClearTeamList();
    mShownMembers.clear();
    mTeamInfo.reset();
    mIsTeamInfoPending = false;
}

void AutoMatchForm::CancelAutoMatching()
{
    dbTimeStampedTracefAux("CancelAutoMatching - called");
    GetFrontEnd()->ShowRootForm("OnlineSelectGame");
    mVisit.isCancelled = true;
}

// Every frame -----------------------------------------------------------------------------------------------

void AutoMatchForm::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    constexpr int leavingTitle = 550012, cannotStartText = 6200;
    if (isFirst)
    {
        ShowScreenTip();
    }
    if (std::exchange(mVisit.hasStartFailed, false))
    {
        CancelAutoMatching();
        FEHelpers::ShowMessage(leavingTitle, cannotStartText);
        return;
    }
    if (mArbitrator && !GetAutomatch().IsInTeam() && !IsLaunching())
    {
        dbTimeStampedTracefAux("AutoMatchForm - my team is gone, I'm outta here");
        CancelAutoMatching();
        return;
    }
    UpdateControls();
    CheckPartyPings();
    if (mVisit.isRestartPending)
    {
        StartAutoMatching();
    }
    else if (mVisit.isMatchConfigured)
    {
        MonitorConfiguredMatch();
    }
    FEHelpers::UpdateEditCapture(TabBarForm::Games, mChatEntry);
    SendPendingTeamInfo();
}

void AutoMatchForm::UpdateControls()
{
    constexpr int search = 559060, stop = 559061, searchTip = 559126, stopTip = 559127;
    const bool isPolling = GetAutomatch().IsPolling(), isBusy = isPolling || FEOnline::IsInMatch();
    const bool mayAct = CanChangeSearch(), isLeader = IsLeader(), isTeamMode = IsTeamMode();

    mSearch.SetText(Localizer::GetString(isBusy ? stop : search));
    mSearch.SetTextProperty("TooltipLabel", Localizer::GetString(isBusy ? stopTip : searchTip));
    mSearch.SetEnabled(isLeader && mayAct && (isBusy ? isPolling : IsTeamReady() && mMaps.IsAnyAllowed()));
    mBack.SetEnabled(mayAct);

    if (isPolling && !isLeader && !mIsSearchShown) // the leader has started it
    {
        ResetSearchDisplay();
    }
    mIsSearchShown = isBusy || mVisit.isRestartPending;
    mStatus.GetGroup().SetVisible(mIsSearchShown);
    mOverlay.SetVisible(isBusy);
    for (AutoMatchStatusPanel* panel : GetStatusPanels())
    {
        panel->SetTeamMode(isTeamMode);
    }

    mArmies.SetEnabled(!isPolling);
    mMatchTypes.SetEnabled(isLeader && !isPolling);
    mMaps.SetEnabled(isLeader && !isPolling);
    mTeamGroup.Show();
    mChatGroup.SetVisible(isTeamMode);
    UpdateSearchProgress();
}

// Type of match and maps ------------------------------------------------------------------------------------

int AutoMatchForm::GetSelectedMatchType() const
{
    const int index = mMatchTypes->GetSelectedIndex();
    return index == UI::ListBox::LBI_Null ? NoAutomatchType : int(mMatchTypes->GetItemData(index));
}

void AutoMatchForm::RefreshMatchTypes()
{
    const int index = mMatchTypes->GetSelectedIndex();
    mMatchTypes->DeleteAllItems();
    FEHelpers::PopulateMatchTypes(mMatchTypes);
    mMatchTypes->SelectItem(index >= 0 && index < mMatchTypes->GetItemCount() ? index : 0);
}

bool AutoMatchForm::SelectMatchType(int matchType)
{
    const int index = mMatchTypes->FindItemData(uint32_t(matchType));
    if (index != UI::ListBox::LBI_Null)
    {
        mMatchTypes->SelectItem(index);
    }
    return index != UI::ListBox::LBI_Null;
}

void AutoMatchForm::OnMatchTypeSelectionChanged()
{
    const int matchType = GetSelectedMatchType();
    // The list is refilled at every change of the team, which must not cost the leader his army and vetoes.
    if (matchType == NoAutomatchType || std::exchange(mAcceptedMatchType, matchType) == matchType)
    {
        return;
    }
    RefreshMapList();
    UpdateControls();
    UpdateRanks();
    PopulateArmyListBox(FEHelpers::NoSide);
    mCustomizeArmy.SetEnabled(MatchCategory::IsBasic(FEHelpers::MatchTypeToCategory(matchType)));
    dbTimeStampedTracefAux("AutoMatchForm::OnMatchTypeSelectionChanged - sending team info");
    SendTeamInfo(false);
}

/// The maps are fetched again every few hours, which must not change the player's choices.
void AutoMatchForm::OnMapsFetched()
{
    const bool hasChoices = IsActive() && IsLeader();
    if (hasChoices)
    {
        SaveSettings();
    }
    RefreshMatchTypes();
    RefreshMapList();
    UpdateRanks();
    if (hasChoices)
    {
        LoadSettings();
    }
    ApplyLeadersInfo();
}

void AutoMatchForm::RefreshMapList()
{
    std::vector<Net::AutomatchMap> maps;
    GetAutomatch().GetMaps(maps);
    mMaps.Clear();
    for (const Net::AutomatchMap& map : maps)
    {
        if (int(map.matchType) == GetSelectedMatchType())
        {
            mMaps.AddMap(map);
        }
    }
}

void AutoMatchForm::OnMapSelectionChanged()
{
    dbTimeStampedTracefAux("AutoMatchForm::OnMapSelectionChanged - sending team info");
    SendTeamInfo(false);
}

// Army ------------------------------------------------------------------------------------------------------

int AutoMatchForm::GetSelectedArmy() const
{
    const int index = mArmies.GetSelectedIndex();
    return index == UI::ListBox::LBI_Null ? FEHelpers::NoRace : int(mArmies.GetItemData(index));
}

void AutoMatchForm::SelectArmy(int race)
{
    mArmies.SelectItem(std::max(mArmies.FindItemData(uint32_t(race)), 0));
}

int AutoMatchForm::AddArmyItem(const LocString& name, const std::string& flagTexture, int race)
{
    return FEHelpers::AddRaceItem(mArmies, name, flagTexture, uint32_t(race));
}

void AutoMatchForm::PopulateArmyListBox(int side)
{
    constexpr int anyArmy = 559049;
    const int before = GetSelectedArmy(), category = FEHelpers::MatchTypeToCategory(GetSelectedMatchType());
    const bool isLeader = IsLeader(), isSideOnly = category == MatchCategory::Zezerereduv;
    mArmies.DeleteAllItems();
    if (isLeader || side == FEHelpers::NoSide)
    {
        AddArmyItem(Localizer::GetString(anyArmy), {}, FEHelpers::NoRace);
    }

    int last = FEHelpers::NoRace;
    DLLSetupInterface* mod = Lobby::GetModSetup();
    for (uint32_t race = 0; mod && race < mod->GetRaceCount(); ++race)
    {
        if (!FEHelpers::IsRaceNameForKey(category, mod->GetRaceName(race)))
        {
            continue;
        }
        if (!isLeader && mod->GetRaceSide(race) != side)
        {
            dbTimeStampedTracefAux("PopulateArmyListBox - skipping race %u", race);
            continue;
        }
        last = int(race);
        AddArmyItem(FEHelpers::GetRaceOrSideText(last, isSideOnly),
                    FEHelpers::GetTeamFlagTexture(last, isSideOnly), last);
    }

    const int onSide = FEHelpers::RaceToSide(before) == side ? before : last;
    SelectArmy(side == FEHelpers::NoSide ? FEHelpers::NoRace : onSide);
    mArmies.SetEnabled(isLeader || side != FEHelpers::NoSide);
}

void AutoMatchForm::OnArmySelectionChanged()
{
    if (mArmies.GetSelectedIndex() == UI::ListBox::LBI_Null)
    {
        return;
    }
    if (!IsLeader())
    {
        dbTimeStampedTracefAux("AutoMatchForm::OnArmySelectionChanged - sending request info");
        SendRequestInfo();
        return;
    }
    dbTimeStampedTracefAux("AutoMatchForm::OnArmySelectionChanged - sending team info");
    for (AutomatchMemberRequest& request : mMemberRequests) // their armies may be of the other side now
    {
        request.renew = true;
        request.army = FEHelpers::NoRace;
    }
    SendTeamInfo(false);
}

void AutoMatchForm::OnCustomizeArmy()
{
    GetFrontEnd()->SelectTab(TabBarForm::Achievements);
    if (auto* rewards = GetFrontEnd()->FindForm<RewardsRole>("Achievements"))
    {
        rewards->ShowRewards();
    }
}

void AutoMatchForm::OnCustomizeArmyChanged()
{
    if (IsLeader())
    {
        SendTeamInfo(false);
    }
    else
    {
        SendRequestInfo();
    }
    GetAutomatch().SetTeamData(PlayerProfileMan::Get()->GetRewards());
}

// The choices in the profile --------------------------------------------------------------------------------

void AutoMatchForm::SaveSettings() const
{
    const ProfileTable table(SettingsTable);
    if (!table || GetSelectedMatchType() == NoAutomatchType)
    {
        return;
    }
    LCSetInt(*table, "MatchType", GetSelectedMatchType());
    LCSetInt(*table, "Race", mArmies.GetSelectedIndex() > 0 ? GetSelectedArmy() : FEHelpers::NoRace);
    for (const auto& [name, isAllowed] : mMaps.GetMapStates())
    {
        LCSetBool(*table, MakeVetoKey(name), isAllowed);
    }
}

void AutoMatchForm::LoadSettings()
{
    int matchType = MatchType::OneAgainstOne, army = FEHelpers::NoRace;
    if (const ProfileTable table(SettingsTable); table) // left again: selecting reads other tables
    {
        matchType = LoadNumber(*table, "MatchType", MatchType::OneAgainstOne);
        army = LoadNumber(*table, "Race", FEHelpers::NoRace);
    }
    if (!SelectMatchType(matchType))
    {
        mMatchTypes->SelectItem(0);
    }
    SelectArmy(army);

    RefreshMapList();
    LuaConfig* profile = GetProfileConfig();
    std::vector<std::u16string> allowed;
    for (const auto& [name, isChecked] : mMaps.GetMapStates())
    {
        if (!profile || LuaConfigGetBoolInTable(*profile, SettingsTable, MakeVetoKey(name), true))
        {
            allowed.push_back(name);
        }
    }
    mMaps.SetAllowedMapNames(allowed);
}

// Ranks -----------------------------------------------------------------------------------------------------

void AutoMatchForm::UpdateRanks()
{
    const int matchType = GetSelectedMatchType();
    if (!FEOnline::HasSelectedProfile() || matchType == NoAutomatchType)
    {
        return;
    }
    const bool isArranged = ArrangedTeamSize(matchType) > 1;
    Net::PartyStats team;
    Net::UserStats own;
    if (!isArranged)
    {
        FEOnline::Leaderboard()->GetUserStats(FEOnline::GetLocalUserId(), true, own);
    }
    else if (GetAutomatch().GetTeamStatsID() != Net::PartyStats::NoParty)
    {
        FEOnline::Leaderboard()->GetPartyStats(GetAutomatch().GetTeamStatsID(), team);
    }

    // A team has a rank for each side, a player one for each army.
    std::array levels{1, 1, 1, 1};
    for (const Net::StatsEntry& entry : isArranged ? team.entries : own.entries)
    {
        const size_t army = isArranged ? GetSideOfArmy(entry.army) : entry.army;
        if (entry.matchType == matchType && army < levels.size())
        {
            levels[army] = int(entry.level);
        }
    }
    for (size_t army = 0; army < (isArranged ? 2 : mRanks.size()); ++army)
    {
        mRanks[army].SetRank(matchType, Ranks::GetRankInfo(int(army), levels[army]));
    }

    const auto allows = [category = FEHelpers::MatchTypeToCategory(matchType)](const char* army) {
        return FEHelpers::IsRaceNameForKey(category, army);
    };
    mRankGroup.SetVisible(isArranged || (allows("allies") && allows("axis")));
    mSecondRankGroup.SetVisible(!isArranged && allows("allies_dominion") && allows("axis_vanguard"));
}

void AutoMatchForm::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    if (event.As<Net::GetPartyStatsEvent>())
    {
        dbTimeStampedTracefAux("AutoMatchForm - got LET_GetPartyStats");
        UpdateRanks();
    }
    else if (const auto* user = event.As<Net::GetUserStatsEvent>();
             user && IsActive() && user->stats.user == FEOnline::GetLocalUserId())
    {
        UpdateRanks();
    }
}
