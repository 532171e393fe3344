#include "frontend/lobby/GameSelectForm.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/GameCreateForm.h"
#include "frontend/lobby/GamePasswordPopup.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/fault/Utf.h"

namespace
{
using MatchSetupHelpers::MatchCheck;
using Source = Net::AdvertisementInterface::Source;

constexpr int JoiningTitle = 550001;

/// Why this machine can't play the game; empty when it can.
LocString GetRefusalText(MatchCheck check, const Net::AdvertisementInfo& game, const ScenarioDesc& scenario)
{
    Net::ModInfo ours;
    Lobby::GetAdvertisements().GetVersionInfo(ours);
    const Net::ModInfo& theirs = game.modInfo;
    switch (check)
    {
    case MatchCheck::MapDiffers:
        return Localizer::FormatText(563160, scenario.IsNull() ? game.mapName : scenario.name.text);
    case MatchCheck::ModNameDiffers:
        return Localizer::FormatText(563162, Fault::ToWide(theirs.modName), Fault::ToWide(ours.modName));
    case MatchCheck::ModVersionDiffers:
        return Localizer::FormatText(563164, Fault::ToWide(theirs.modVersion),
                                     Fault::ToWide(ours.modVersion));
    case MatchCheck::ChecksumDiffers:
        return Localizer::GetString(550010);
    case MatchCheck::DevModeDiffers:
        return Localizer::GetString(563163);
    case MatchCheck::Playable:
        break;
    }
    return {};
}

LocString GetJoinFailureText(const Net::JoinEvent& event)
{
    using E = Net::JoinEvent;
    constexpr int anyFailure = 550003, natFailure = 550104;
    constexpr std::pair<E::Result, int> texts[] = {
        {E::R_MatchExpired, 550100},       {E::R_HostResponseTimeout, 550101}, {E::R_ConnectFailed, 550102},
        {E::R_ServerCallFailed, 550103},   {E::R_PasswordMismatch, 550105},    {E::R_DevModeMismatch, 550106},
        {E::R_ModNameMismatch, 550107},    {E::R_ModVersionMismatch, 550108},  {E::R_AppCRCMismatch, 550109},
        {E::R_ModDLLNameMismatch, 550110}, {E::R_ModDLLCRCMismatch, 550111},   {E::R_DataCRCMismatch, 550112},
        {E::R_NoSlotAvailable, 550113},    {E::R_PlayerNameInUse, 550114},     {E::R_Ignored, 550115},
        {E::R_NotJoinable, 550116}};
    if (event.result == E::R_NATFailure)
    {
        std::u16string names;
        for (const Net::JoinPingResult& player : event.pings)
        {
            if (player.ping == Net::SlotInfo::Unreachable)
            {
                names += (names.empty() ? u"" : u", ") + player.name;
            }
        }
        return Localizer::FormatText(natFailure, names);
    }
    const auto* found = std::ranges::find(texts, event.result, &std::pair<E::Result, int>::first);
    return Localizer::GetString(found == std::end(texts) ? anyFailure : found->second);
}
}

LocString GameSelectForm::GetTitle() const
{
    return Localizer::GetString(555153);
}

LocString GameSelectForm::GetSubtitle() const
{
    return Localizer::GetString(559117);
}

bool GameSelectForm::GetScreenTipId(int& title, int& text) const
{
    title = 551006;
    text = 551007;
    return true;
}

void GameSelectForm::BindWidgets()
{
    BindProxy(mBack, "BackButton");
    BindProxy(mHost, "HostButton");
    BindProxy(mJoin, "JoinButton");
    BindProxy(mRefresh, "RefreshButton");
    BindProxy(mGameCount, "NumGamesTxt");
    BindProxy(mGameTypes, "GameTypeList");
    AddPanel(mGameList);
    AddPanel(mMapInfo);
    AddPanel(mFilterPanel);
    AddPanel(mRules);
    AddPanel(mPlayers);
    BindSortButtons();
    BindFilter();

    mBack.BindButtonClicked([this](UI::Button*) { OnBackClicked(); });
    mHost.BindButtonClicked([this](UI::Button*) { GetFrontEnd()->PushFormByName(GameCreateForm::Name); });
    mJoin.BindButtonClicked([this](UI::Button*) { JoinSelectedGame(); });
    mRefresh.BindButtonClicked([](UI::Button*) { Lobby::GetAdvertisements().RefreshAdvertisements(); });
    mGameTypes->BindListBoxSelChanged([this](UI::ListBox*, int) { mIsRefreshPending = true; });
    mRules.SetChangedHandler([this] {
        UI::GenericWidget& players = mPlayers.GetGroup();
        players.SetPosition(players.GetPosition().x, mRules.GetGroup().GetRect().ymax);
    });
}

void GameSelectForm::BindSortButtons()
{
    constexpr const char* names[] = {
        "GameNameSortButton",      "MapNameSortButton", "CurrentNumPlayersSortButton",
        "MaxPlayersNumSortButton", "PerfSortButton",    "PingSortButton"};
    BindProxy(mSortArrow, "OrderWidget");
    for (size_t i = 0; i < mSortButtons.size(); ++i)
    {
        BindProxy(mSortButtons[i], names[i]);
        mSortButtons[i].BindButtonClicked([this, i](UI::Button*) {
            mOrder.Toggle(GameListOrder::Column(i));
            ShowSortOrder();
            RefreshGameList();
        });
    }
}

void GameSelectForm::BindFilter()
{
    BindProxy(mFilterFold, "FilterButton");
    BindProxy(mFilterSwitch, "ToggleFilterButton");
    mFilterSwitch.BindCheckButtonClicked([this](UI::CheckButton*, bool isChecked) {
        mFilter.isEnabled = isChecked;
        mFilterPanel.SetSettings(mFilter);
        mIsRefreshPending = true;
    });
    mFilterPanel.SetSettingsHandler(
        [this](const GameFilterSettings& settings) { OnFilterChanged(settings); });
    mFilterPanel.SetChangedHandler([this] { mGameList.SetBottom(mFilterPanel.GetGroup().GetRect().ymin); });
}

void GameSelectForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        Open();
        return;
    }
    CloseWaitBox();
    mFilter.isMinimized = mFilterFold.IsChecked();
    mFilter.Save();
}

void GameSelectForm::Open()
{
    mFilter.Load();
    mFilterPanel.SetSettings(mFilter);
    mFilterFold.SetChecked(mFilter.isMinimized);
    mFilterSwitch.SetChecked(mFilter.isEnabled);
    mGameTypes.Show();
    PopulateGameTypeList();
    mLoggedCount = ~size_t(0);

    UIFrontEnd& frontEnd = *GetFrontEnd();
    if (TabBarForm* tabs = frontEnd.GetTabBar())
    {
        tabs->SetStatusText({});
    }
    if (frontEnd.IsTabMode() && frontEnd.GetCurrentTab() != TabBarForm::Games)
    {
        GetScreen()->SetHidden(true);
        dbTimeStampedTracefAux("GameSelectForm::Activate - hidden, proper tab not selected.");
    }
}

/// Without the service there are no profiles to choose from.
void GameSelectForm::OnBackClicked()
{
    if (FEOnline::IsConnected())
    {
        GetFrontEnd()->ShowForm("OstraOnlineProfileSelect");
    }
    else
    {
        GetFrontEnd()->ReturnToMainMenu();
    }
}

void GameSelectForm::PopulateGameTypeList()
{
    constexpr int allText = 555176, allOperationsText = 555177;
    mGameTypes->DeleteAllItems();
    FEHelpers::AddIconComboItem(mGameTypes, "ALL", Localizer::GetString(allText), AllGames);
    FEHelpers::AddGameModeItem(MatchCategory::Classic, mGameTypes, "BASIC_MATCH");
    FEHelpers::AddIconComboItem(mGameTypes, "ALL_OPERATIONS", Localizer::GetString(allOperationsText),
                                AllOperations);
    FEHelpers::AddGameModeItem(MatchCategory::Stonewall, mGameTypes, "STONEWALL_OPERATION");
    FEHelpers::AddGameModeItem(MatchCategory::Zezerereduv, mGameTypes, "ZEZEREREDUV_OPERATION");
    FEHelpers::AddGameModeItem(MatchCategory::Assault, mGameTypes, "ASSAULT_OPERATION");
    FEHelpers::AddGameModeItem(MatchCategory::Skirmish, mGameTypes, "SKIRMISH");
    mGameTypes->SelectItem(0);
}

void GameSelectForm::SelectGameType(int gameType)
{
    if (const int item = mGameTypes->FindItemData(uint32_t(gameType)); item != UI::ListBox::LBI_Null)
    {
        mGameTypes->SelectItem(item);
    }
}

// The list --------------------------------------------------------------------------------------------------

void GameSelectForm::RefreshGameList()
{
    constexpr int countText = 561790, countWithOthersText = 6253;
    Games shown;
    size_t total = 0, incompatible = 0;
    for (const Source source : {Source::LocalNetwork, Source::Online})
    {
        Games games;
        Lobby::GetAdvertisements().GetAdvertisements(source, games);
        total += games.size();
        incompatible +=
            size_t(std::ranges::count(games, false, [](const auto& game) { return game.IsCompatible(); }));
        FilterAndSortGames(games);
        std::ranges::move(games, std::back_inserter(shown));
    }
    ApplyGameTypeFilter(shown);
    mGameList.SetGames(shown);
    // No filter that the player can see hides games that this program can't play.
    mGameCount.SetText(Localizer::FormatText(
        mFilter.isEnabled && incompatible > 0 ? countWithOthersText : countText,
        Localizer::Number(int64_t(shown.size())), Localizer::Number(int64_t(total - shown.size())),
        Localizer::Number(int64_t(incompatible))));
    mIsRefreshPending = false;
    if (std::exchange(mLoggedCount, shown.size()) != shown.size())
    {
        dbTimeStampedTracefAux("GameSelectForm - games listed: %u of %u", shown.size(), total);
    }
}

void GameSelectForm::FilterAndSortGames(Games& games) const
{
    std::erase_if(games, [this](const auto& game) { return GameFilterPanel::IsFilteredOut(mFilter, game); });
    mOrder.Sort(games);
}

void GameSelectForm::ApplyGameTypeFilter(Games& games)
{
    const auto type = int32_t(mGameTypes->GetItemData(mGameTypes->GetSelectedIndex()));
    if (type == AllOperations)
    {
        std::erase_if(games, MatchSetupHelpers::IsAdvertisedBasicCategory);
    }
    else if (MatchCategory::IsKnown(type))
    {
        std::erase_if(games, [type](const auto& game) {
            return MatchSetupHelpers::AdvertisedCategoryDiffers(type, game);
        });
    }
}

void GameSelectForm::ShowSortOrder()
{
    FEHelpers::ShowDropArrow(mSortArrow, mSortButtons[mOrder.column], mOrder.isAscending);
}

/// Changing a filter also switches filtering on.
void GameSelectForm::OnFilterChanged(const GameFilterSettings& settings)
{
    mFilter = settings;
    mFilterSwitch.SetChecked(true);
    mIsRefreshPending = true;
}

// Every frame -----------------------------------------------------------------------------------------------

void GameSelectForm::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    if (isFirst || mIsRefreshPending)
    {
        RefreshGameList();
    }
    if (Lobby::GetMatch().IsIdle())
    {
        // Asking keeps the lists and the pings fresh; what is new arrives as events.
        Games games;
        Lobby::GetAdvertisements().GetAdvertisements(Source::Online, games);
        Lobby::GetAdvertisements().GetAdvertisements(Source::LocalNetwork, games);
    }
    ShowSelectedGame();
    UpdateJoinButton();
    if (Lobby::GetMatch().IsJoining())
    {
        ShowWaitBox();
    }
    else
    {
        CloseWaitBox();
    }
    if (mGameList.TakeJoinRequest())
    {
        JoinSelectedGame();
    }
}

void GameSelectForm::ShowSelectedGame()
{
    const Net::AdvertisementInfo* game = mGameList.GetSelectedGame();
    mPlayers.GetGroup().SetVisible(game);
    if (!game)
    {
        mMapInfo.SetScenario(ScenarioDesc::Null(), false);
        mRules.GetGroup().Hide();
        return;
    }
    const ScenarioDesc scenario = Lobby::FindScenario(game->mapName);
    const MatchSettings settings(game->settings);
    mPlayers.ShowGame(*game);
    mMapInfo.SetScenario(scenario, settings.GetOption(MatchSettings::StartingLocations) ==
                                       MatchSettings::FixedLocations);
    if (const LocString refusal = GetRefusalText(mGameList.CheckSelected(), *game, scenario);
        !refusal.empty())
    {
        mMapInfo.SetGameInfo(refusal);
    }
    mRules.ShowGame(*game);
    mRules.GetGroup().SetVisible(settings.category != MatchCategory::Stonewall &&
                                 settings.category != MatchCategory::Assault);
}

void GameSelectForm::UpdateJoinButton()
{
    constexpr int otherVersionTip = 550108, joinTip = 550118, chooseTip = 550119;
    const bool isJoinable = mGameList.IsSelectedJoinable();
    const int tip = isJoinable ? joinTip : mGameList.GetSelectedGame() ? otherVersionTip : chooseTip;
    mJoin.SetEnabled(isJoinable && Lobby::GetMatch().IsIdle());
    mJoin.SetTextProperty("TooltipLabel", Localizer::GetString(tip));
}

bool GameSelectForm::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (event.type != Plat::InputEvent::Press || event.key != Plat::Key_Enter)
    {
        return false;
    }
    JoinSelectedGame();
    return true;
}

// Joining ---------------------------------------------------------------------------------------------------

void GameSelectForm::JoinSelectedGame()
{
    const Net::AdvertisementInfo* game = mGameList.GetSelectedGame();
    if (!game)
    {
        return;
    }
    if (!game->hasPassword)
    {
        if (game->service == Net::AdvertisementInfo::Service::Online)
        {
            FEOnline::BlockDownloads(true);
        }
        Lobby::GetAdvertisements().Join(*game);
    }
    else if (auto* popup = GetFrontEnd()->FindForm<GamePasswordPopup>(GamePasswordPopup::Name))
    {
        popup->Show([this](const std::u16string& password, bool isCancelled) {
            OnPasswordEntered(password, isCancelled);
        });
    }
    else
    {
        dbTimeStampedTracefAux("Could not find 'GamePasswordPopup form!");
    }
}

void GameSelectForm::OnPasswordEntered(const std::u16string& password, bool isCancelled)
{
    if (const Net::AdvertisementInfo* game = mGameList.GetSelectedGame(); game && !isCancelled)
    {
        ShowWaitBox();
        Lobby::GetAdvertisements().JoinWithPassword(*game, password);
    }
}

void GameSelectForm::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    if (!IsActive())
    {
        return;
    }
    if (const auto* joined = event.As<Net::JoinEvent>())
    {
        OnJoinEnded(*joined);
    }
    else if (event.As<Net::HostEvent>())
    {
        if (event.success)
        {
            GetFrontEnd()->ShowRootForm(GameSetupForm::Name);
        }
        else
        {
            FEOnline::BlockDownloads(false);
        }
    }
    else if (event.As<Net::GetAdvertisementsEvent>() || event.As<Net::GetPingEvent>() ||
             event.As<Net::HostNotificationEvent>()) // whose game is in the list already
    {
        mIsRefreshPending = true;
    }
}

void GameSelectForm::OnJoinEnded(const Net::JoinEvent& event)
{
    CloseWaitBox();
    if (event.success)
    {
        GetFrontEnd()->SetRoute(UIFrontEnd::ToOnlineGames);
        GetFrontEnd()->ShowRootForm(GameSetupForm::Name);
        return;
    }
    FEOnline::BlockDownloads(false);
    FEHelpers::ShowMessage(JoiningTitle, GetJoinFailureText(event));
}

void GameSelectForm::ShowWaitBox()
{
    constexpr int connectingText = 550002;
    if (mWaitBox == MessageBoxManager::NoBox)
    {
        mWaitBox = GetFrontEnd()->GetMessageBoxes().ShowSimpleMessageBox(
            Localizer::GetString(JoiningTitle), Localizer::GetString(connectingText), MessageBoxNone);
    }
}

void GameSelectForm::CloseWaitBox()
{
    if (mWaitBox != MessageBoxManager::NoBox)
    {
        GetFrontEnd()->GetMessageBoxes().CloseMessageBox(std::exchange(mWaitBox, MessageBoxManager::NoBox));
    }
}
