#include "frontend/lobby/GameSetupForm.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/ScreenTipPopup.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/calc/Text.h"
#include "net/core/NetworkManager.h"
#include "net/features/ChatInterface.h"

namespace
{
constexpr int LeavingTitle = 550012;
}

LocString GameSetupForm::GetTitle() const
{
    return Localizer::GetString(555155);
}

LocString GameSetupForm::GetSubtitle() const
{
    return Localizer::GetString(559118);
}

bool GameSetupForm::GetScreenTipId(int& title, int& text) const
{
    constexpr int withOthers = 551005, alone = 6254;
    title = 551004;
    text = GetFrontEnd()->GetRoute() == UIFrontEnd::ToSkirmish ? alone : withOthers;
    return true;
}

void GameSetupForm::BindWidgets()
{
    BindProxy(mBack, "BackButton");
    BindProxy(mStart, "StartButton");
    BindProxy(mTalkToAll, "AllRadioButton");
    BindProxy(mTalkToTeam, "TeamRadioButton");
    BindProxy(mSend, "btnSend");
    BindProxy(mChatEntry, "txtChatEntry");
    BindProxy(mGameName, "txtGameName");
    BindProxy(mAddressTitle, "txtIPTitle");
    BindProxy(mAddress, "txtIP");
    BindProxy(mMapList, "MapList");
    BindProxy(mCategoryList, "GameTypeList");
    BindProxy(mNextMap, "R_scroll");
    BindProxy(mPreviousMap, "L_scroll");
    BindProxy(mSwapSides, "btnSwapSides");
    BindProxy(mInstructions, "btnInstructions");
    BindProxy(mTalkToAllCaption, "tx_All");
    BindProxy(mTalkToTeamCaption, "tx_Team");
    BindProxy(mCustomizeArmy, "btnCustomizeArmy");
    AddPanel(mPlayerList);
    AddPanel(mChatHistory);
    AddPanel(mOptions);
    AddPanel(mMapInfo);

    mBack.BindButtonClicked([this](UI::Button*) { OnLeave(); });
    mStart.BindButtonClicked([this](UI::Button*) { OnStartClicked(); });
    mSend.BindButtonClicked([this](UI::Button*) { SendChat(); });
    mSwapSides.BindButtonClicked([this](UI::Button*) { OnSwapSides(); });
    mInstructions.BindButtonClicked([this](UI::Button*) { OnInstructions(); });
    mCustomizeArmy.BindButtonClicked([this](UI::Button*) { OnCustomizeArmy(); });
    mNextMap.BindButtonClicked([this](UI::Button*) { OnScrollMap(1); });
    mPreviousMap.BindButtonClicked([this](UI::Button*) { OnScrollMap(-1); });
    mMapList->BindListBoxSelChanged([this](UI::ListBox*, int item) { OnMapSelected(item); });
    mCategoryList->BindListBoxSelChanged([this](UI::ListBox*, int item) { OnCategorySelected(item); });
    mChatEntry.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
        if (!isCancelled)
        {
            SendChat();
        }
    });

    constexpr const char* filters[] = {"AllMaps_RadioButton", "1v1_RadioButton", "2v2_RadioButton",
                                       "3v3_RadioButton", "4v4_RadioButton"};
    constexpr const char* captions[] = {"tx_All_Maps", "tx_1v1players", "tx_2v2", "tx_3v3", "tx_4v4"};
    for (size_t i = 0; i < SizeFilterCount; ++i)
    {
        BindProxy(mSizeFilters[i], filters[i]);
        BindProxy(mSizeCaptions[i], captions[i]);
        mSizeFilters[i].BindRadioButtonClickedByUser([this, i](UI::RadioButton*, bool isChecked) {
            if (isChecked)
            {
                FillMapList(i);
            }
        });
    }
}

// Coming and going ------------------------------------------------------------------------------------------

void GameSetupForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Open();
    }
    else
    {
        Close();
    }
}

void GameSetupForm::Open()
{
    mWasHost = mIsStarting = false;
    mFarewellText = 0;
    mArmyRequest.reset();
    mArbitrator.reset(); // first: the two would share one channel
    mArbitrator = std::make_unique<MatchSetupHelpers::SetupArbitrator>(
        [this](const MatchStartRecord& record) { OnGameStarting(record); },
        [this](int32_t seconds) { OnCountDownChanged(seconds); });

    const Net::MatchInfo match = Lobby::GetMatchInfo();
    const bool isHost = Lobby::GetMatch().IsHost();
    if (TabBarForm* tabs = GetFrontEnd()->GetTabBar())
    {
        tabs->SetStatusText(match.name);
    }
    mGameName.SetText(match.name);
    if (!isHost)
    {
        mCategory = FEHelpers::LookupRaceValue(Lobby::FindScenario(match.mapName).operationMapType);
        if (mCategory == MatchCategory::None)
        {
            dbTimeStampedTracefAux("Map %s does not have a valid operation type", ToUtf8(match.mapName));
        }
    }
    mMapList.SetVisible(isHost);
    mCategoryList.SetVisible(isHost);
    mNextMap.SetVisible(isHost);
    mPreviousMap.SetVisible(isHost);
    mSizeFilters[0].SetChecked(true);
    FormatPanels(isHost);
    BuildScenarioLists();
    if (isHost)
    {
        SetUpAsHost();
    }

    mIsRefreshPending = true;
    mTalkToAll.SetChecked(true);
    mTalkToTeam.SetChecked(false);
    mChatHistory.Clear();
    ReportMaxFrameTime();
    SendLocalPreferences();
    mUnplayableBox = MessageBoxManager::NoBox;
    dbTimeStampedTracefAux("GameSetupForm - in the lobby of '%s' as its %s", ToUtf8(match.name),
                           isHost ? "host" : "guest");
}

void GameSetupForm::SetUpAsHost()
{
    if (const std::u16string map = LoadLastPlayedMap(); !map.empty())
    {
        Lobby::GetMatch().SetText(map);
    }
    ResetSlots();
    mSkirmishSlots.clear();
    MatchSetupHelpers::SendDefaultSettings();

    // The selections publish map, seats and settings.
    ListCategories(mCategoryList);
    mCategoryList->SelectItem(mCategoryList->FindItemData(uint32_t(mCategory)));
    FillMapList(0);

    mStartAction = StartAction::CountDown;
    mIsHostSetUp = true;
    UpdateVisibility();
}

void GameSetupForm::Close()
{
    mArbitrator.reset();
    CloseBox(mLeavingBox);
    CloseBox(mSwapBox);
    CloseBox(mUnplayableBox);
    FEHelpers::HideRaceSelectionPopup();
    const ScenarioDesc* map = GetListedMap(mMapList->GetSelectedIndex());
    if (std::exchange(mWasHost, false) && map)
    {
        SaveLastPlayedMap(*map);
    }
    mIsHostSetUp = false;
}

void GameSetupForm::CloseBox(int& id)
{
    GetFrontEnd()->GetMessageBoxes().CloseMessageBox(std::exchange(id, MessageBoxManager::NoBox));
}

void GameSetupForm::OnTopMost(UI::Screen*, bool isTopMost)
{
    if (!isTopMost)
    {
        mChatEntry.StopCapturing();
    }
}

void GameSetupForm::OnLeave()
{
    ShowLeavingBox();
    Lobby::GetMatch().Disconnect();
}

void GameSetupForm::ShowLeavingBox()
{
    constexpr int text = 550013;
    mWasHost = Lobby::GetMatch().IsHost();
    CloseBox(mLeavingBox);
    mLeavingBox = GetFrontEnd()->GetMessageBoxes().ShowSimpleMessageBox(
        Localizer::GetString(LeavingTitle), Localizer::GetString(text), MessageBoxNone);
}

bool GameSetupForm::UpdateLeaving()
{
    // A host who plays alone leaves the session as his match starts.
    if (mIsStarting || mUnplayableBox != MessageBoxManager::NoBox)
    {
        return false;
    }
    if (Lobby::GetMatch().IsDisconnecting() && mLeavingBox == MessageBoxManager::NoBox)
    {
        ShowLeavingBox();
    }
    if (!Lobby::GetMatch().IsIdle())
    {
        return false;
    }
    dbTimeStampedTracefAux("GameSetupForm - left the lobby");
    CloseBox(mLeavingBox);
    UIFrontEnd& frontEnd = *GetFrontEnd();
    if (frontEnd.GetRoute() == UIFrontEnd::ToSkirmish)
    {
        frontEnd.ReturnToMainMenu();
    }
    else
    {
        frontEnd.ShowRootForm("OnlineSelectGame");
    }
    if (mFarewellText != 0)
    {
        FEHelpers::ShowMessage(LeavingTitle, std::exchange(mFarewellText, 0));
    }
    return true;
}

LocString GameSetupForm::GetUnplayableNotice(const std::u16string& player, const Net::MatchInfo& match)
{
    constexpr int hasToLeaveText = 555122;
    const ScenarioDesc scenario = Lobby::FindScenario(match.mapName);
    return Localizer::FormatText(hasToLeaveText, player,
                                 scenario.IsNull() ? match.mapName : scenario.name.text);
}

bool GameSetupForm::CheckHostMatch(const Net::MatchInfo& match)
{
    constexpr int noSuchMapText = 559102;
    if (MatchSetupHelpers::IsAdvertisedMatchPlayable(match))
    {
        return true;
    }
    if (Lobby::GetMatch().IsConnected())
    {
        dbTimeStampedTracefAux("GameSetupForm - the host's map, mod or rules can't be played here");
        Lobby::GetChat().SendMatchText(Net::MatchChatKind::Notice,
                                       GetUnplayableNotice(Lobby::GetLocalPlayer().name, match));
        LeaveUnplayableMatch(noSuchMapText);
    }
    return false;
}

void GameSetupForm::LeaveUnplayableMatch(int textId)
{
    if (mUnplayableBox == MessageBoxManager::NoBox)
    {
        mUnplayableBox = GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
            Localizer::GetString(LeavingTitle), Localizer::GetString(textId), MessageBoxAccept, nullptr,
            [this](int, MessageBoxControls) { mUnplayableBox = MessageBoxManager::NoBox; });
    }
    mWasHost = Lobby::GetMatch().IsHost();
    Lobby::GetMatch().Disconnect();
}

// Every frame -----------------------------------------------------------------------------------------------

void GameSetupForm::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    const bool isHost = Lobby::GetMatch().IsHost();
    if (isFirst)
    {
        ShowScreenTip();
        ShowOperationInstructions(false);
    }
    if (UpdateLeaving())
    {
        return;
    }
    FEHelpers::UpdateEditCapture(TabBarForm::Games, mChatEntry);
    mArbitrator->Tick();
    UpdateStartButton(mIsRefreshPending);

    const Net::MatchInfo match = Lobby::GetMatchInfo();
    if (std::exchange(mIsRefreshPending, false))
    {
        ApplyMatchInfo(match);
        FormatPanels(isHost);
    }

    const bool isLocked = IsCountingDown();
    mSwapSides.SetEnabled(mCanSwapSides && MatchSetupHelpers::AllStationsAcknowledged(match));
    mBack.SetEnabled(!isLocked);
    if (mMapList->GetItemCount() > 1)
    {
        mMapList.SetEnabled(!isLocked);
    }
    mOptions.SetLocked(isLocked, Lobby::FindScenario(match.mapName));
    for (UI::RadioButton& filter : mSizeFilters)
    {
        filter.SetEnabled(!isLocked && isHost && MatchCategory::IsBasic(mCategory));
    }

    if (!mArbitrator->HasStarted())
    {
        if (isHost)
        {
            EnforceTeamSides();
        }
        CheckLocalArmy();
    }
}

void GameSetupForm::FormatPanels(bool isHost)
{
    constexpr int aboutTheMap = 600839, aboutTheOperation = 600847;
    const bool isBasic = MatchCategory::IsBasic(mCategory);
    for (size_t i = 0; i < SizeFilterCount; ++i)
    {
        mSizeFilters[i].SetEnabled(isHost && isBasic);
        mSizeFilters[i].SetVisible(isHost && isBasic);
        mSizeCaptions[i].SetVisible(isHost && isBasic);
    }
    if (!MatchCategory::IsKnown(mCategory))
    {
        dbTimeStampedTracefAux("Unknown match category %d. Unable to format the panels", mCategory);
        return;
    }
    const bool hasTeams = mCategory != MatchCategory::Stonewall;
    if (!hasTeams && mTalkToTeam.IsChecked())
    {
        mTalkToAll.SetChecked(true);
        mTalkToTeam.SetChecked(false);
    }
    mTalkToTeam.SetEnabled(hasTeams);
    mTalkToTeam.SetVisible(hasTeams);
    mTalkToTeamCaption.SetVisible(hasTeams);
    mInstructions.SetText(Localizer::GetString(isBasic ? aboutTheMap : aboutTheOperation));
}

void GameSetupForm::ApplyMatchInfo(const Net::MatchInfo& match)
{
    const bool isHost = Lobby::GetMatch().IsHost();
    const ScenarioDesc scenario = Lobby::FindScenario(match.mapName);
    if ((!isHost && !CheckHostMatch(match)) || scenario.IsNull())
    {
        return;
    }
    const MatchSettings settings(match.settings);
    const bool hasFixedLocations =
        settings.GetOption(MatchSettings::StartingLocations) == MatchSettings::FixedLocations;
    mMapInfo.SetScenario(scenario, hasFixedLocations);
    mCanSwapSides = isHost && hasFixedLocations &&
                    FEHelpers::LookupRaceValue(scenario.operationMapType) != MatchCategory::Zezerereduv;
    mSwapSides.SetEnabled(mCanSwapSides && MatchSetupHelpers::AllStationsAcknowledged(match));
    EnableCustomization(scenario);
    mPlayerList.SetRowNumbers(scenario.maxPlayers);
    mPlayerList.ClearFixedSlots();
    mPlayerList.MarkFixedSlots(settings.fixedSlots);
}

void GameSetupForm::EnableCustomization(const ScenarioDesc& scenario)
{
    mCustomizeArmy.SetEnabled(scenario.operationMapType == 0);
    mPlayerList.SetArmiesCustomizable(scenario.operationMapType == 0);
}

// Starting --------------------------------------------------------------------------------------------------

void GameSetupForm::UpdateStartButton(bool checkDescription)
{
    constexpr int ready = 555020, notReady = 555021, callToStart = 555022, stop = 555023, start = 555024;
    constexpr int startSkirmish = 559092;
    constexpr int skirmishTip = 559112, callTip = 559113, startTip = 559114, readyTip = 559115,
                  stopTip = 559116;

    if (mArbitrator->HasStarted())
    {
        mStart.Disable();
        return;
    }
    const bool isHost = Lobby::GetMatch().IsHost();
    if (!isHost || checkDescription)
    {
        mStart.SetEnabled(!isHost || MatchSetupHelpers::ApplyMatchToGameInfo(false));
    }
    if (isHost && (!MatchCategory::IsKnown(mCategory) || mCategory == MatchCategory::Domination))
    {
        if (checkDescription) // once for each change
        {
            dbTimeStampedTracefAux("Match Category %d, is invalid. Disabling Start Game button", mCategory);
        }
        mStart.Disable();
    }
    else if (IsCountingDown())
    {
        const std::u16string seconds = Localizer::Number(int64_t(mArbitrator->GetCountDown()));
        SetStartButton(StartAction::Cancel, Localizer::FormatText(stop, seconds), stopTip);
    }
    else if (!isHost)
    {
        const bool isReady = Lobby::GetLocalPlayer().slot.isReady;
        SetStartButton(StartAction::ToggleReady, Localizer::GetString(isReady ? notReady : ready), readyTip);
    }
    else if (Lobby::GetPlayers().size() <= 1)
    {
        const bool isSkirmish = mCategory == MatchCategory::Skirmish;
        SetStartButton(StartAction::StartAlone, Localizer::GetString(isSkirmish ? startSkirmish : start),
                       isSkirmish ? skirmishTip : startTip);
    }
    else if (MatchSetupHelpers::AllPlayersReady())
    {
        SetStartButton(StartAction::StartNow, Localizer::GetString(start), startTip);
    }
    else
    {
        SetStartButton(StartAction::CountDown, Localizer::GetString(callToStart), callTip);
    }
}

void GameSetupForm::SetStartButton(StartAction action, const LocString& text, int tooltipId)
{
    mStartAction = action;
    mStart.SetText(text);
    mStart.SetTextProperty("TooltipLabel", Localizer::GetString(tooltipId));
}

void GameSetupForm::OnStartClicked()
{
    Net::MatchInterface& match = Lobby::GetMatch();
    switch (mStartAction)
    {
    case StartAction::StartNow:
    case StartAction::StartAlone:
    {
        const bool isReported = Lobby::GetAccount().IsConnected() &&
                                Lobby::GetMatchInfo().service != Net::MatchInfo::Service::LocalNetwork &&
                                mCategory < MatchCategory::Zezerereduv;
        if (!isReported && Lobby::GetPlayers().size() < 2)
        {
            dbTimeStampedTracefAux(
                "GameSetupForm - No win/loss reporting and only a single player, disconnecting");
            match.Disconnect();
        }
        UpdateMatchType(false);
        mArbitrator->StartNow();
        break;
    }
    case StartAction::CountDown:
        if (MatchSetupHelpers::ApplyMatchToGameInfo(false))
        {
            UpdateMatchType(false);
            mArbitrator->StartCountDown();
        }
        break;
    case StartAction::Cancel:
        mArbitrator->CancelCountDown();
        if (match.IsHost())
        {
            UpdateMatchType(true);
        }
        break;
    case StartAction::ToggleReady:
        const Net::PlayerInfo player = Lobby::GetLocalPlayer();
        match.SetReady(player.user, !player.slot.isReady);
        break;
    }
}

void GameSetupForm::OnGameStarting(const MatchStartRecord& record)
{
    constexpr int cannotStartText = 6200;
    dbTimeStampedTracefAux("GameSetupForm - Starting game");
    if (!MatchSetupHelpers::PopulateGameInfo(record))
    {
        LeaveUnplayableMatch(cannotStartText);
        return;
    }
    mIsStarting = true;
    GetFrontEnd()->SetRequest(UIFrontEnd::StartMatch);
    mWasHost = Lobby::GetMatch().IsHost();
}

void GameSetupForm::OnCountDownChanged(int32_t seconds)
{
    constexpr int stopped = 555030, secondsLeft = 555031;
    mChatHistory.AddMessage(seconds == MatchSetupHelpers::SetupArbitrator::NoCountDown
                                ? Localizer::GetString(stopped)
                                : Localizer::FormatText(secondsLeft, Localizer::Number(int64_t(seconds))));
}

// Help ------------------------------------------------------------------------------------------------------

void GameSetupForm::OnInstructions()
{
    if (MatchCategory::IsBasic(mCategory))
    {
        ShowMapDescription();
    }
    else
    {
        ShowOperationInstructions(true);
    }
}

void GameSetupForm::ShowOperationInstructions(bool isForced)
{
    const FEHelpers::GameMode* mode = FEHelpers::FindGameMode(mCategory);
    auto* popup = GetFrontEnd()->FindForm<ScreenTipPopup>("ScreenTipPopup");
    if (!mode)
    {
        dbTimeStampedTracefAux("Match Category %d, is invalid. Not showing operation instructions",
                               mCategory);
        return;
    }
    if (MatchCategory::IsBasic(mCategory) || !popup)
    {
        return;
    }
    const std::string tip = std::string(mode->name) + "Screen";
    const LocString title = Localizer::GetString(mode->tipTitleId),
                    text = Localizer::GetString(mode->tipTextId);
    if (isForced)
    {
        popup->ShowAlways(tip, title, text);
    }
    else
    {
        popup->ShowIfEnabled(tip, title, text);
    }
}

void GameSetupForm::ShowMapDescription()
{
    if (auto* popup = GetFrontEnd()->FindForm<ScreenTipPopup>("ScreenTipPopup"))
    {
        LocString title, text;
        FEHelpers::GetScenarioTipTexts(Lobby::FindScenario(Lobby::GetMatchInfo().mapName), title, text);
        popup->ShowAlways(std::string(FEHelpers::GetGameModeName(mCategory)) + "Screen", title, text);
    }
}

void GameSetupForm::OnCustomizeArmy()
{
    GetFrontEnd()->SelectTab(TabBarForm::Achievements);
    if (auto* rewards = GetFrontEnd()->FindForm<RewardsRole>("Achievements"))
    {
        rewards->ShowRewards();
    }
}
