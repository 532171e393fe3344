#pragma once

#include <array>
#include <vector>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "frontend/lobby/GameFilterPanel.h"
#include "frontend/lobby/GameListOrder.h"
#include "frontend/lobby/GameListPanel.h"
#include "frontend/lobby/GameRulesAndOptionsPanel.h"
#include "frontend/lobby/OnlinePlayerListSidePanel.h"
#include "frontend/panels/MapInfoPanel.h"
#include "net/core/Listener.h"
#include "net/features/AdvertisementInterface.h"

/// The browser: the games of the local network and of the online service, to look at and to join. It opens
/// the lobby when a game has been joined or hosted.
class GameSelectForm final : public FrontEndForm, public GameListRole, public Net::AdvertisementListener
{
public:
    static constexpr const char* Name = "OnlineSelectGame";

    GameSelectForm() : FrontEndForm(Name) {}

    LocString GetTitle() const override;
    LocString GetSubtitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

    void SelectGameType(int gameType) override;
    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;

private:
    using Games = std::vector<Net::AdvertisementInfo>;

    void BindSortButtons();
    void BindFilter();
    void Open();
    void OnBackClicked();
    void PopulateGameTypeList();

    void RefreshGameList();
    void FilterAndSortGames(Games& games) const;
    void ApplyGameTypeFilter(Games& games);
    void ShowSortOrder();
    void OnFilterChanged(const GameFilterSettings& settings);

    void ShowSelectedGame();
    void UpdateJoinButton();
    void JoinSelectedGame();
    void OnPasswordEntered(const std::u16string& password, bool isCancelled);
    void OnJoinEnded(const Net::JoinEvent& event);
    void ShowWaitBox();
    void CloseWaitBox();

    UI::Button mBack, mHost, mJoin, mRefresh;
    UI::CheckButton mFilterFold, mFilterSwitch;
    UI::TextLabel mGameCount;
    std::array<UI::Button, GameListOrder::ColumnCount> mSortButtons;
    UI::ArtLabel mSortArrow;
    UI::CustomComboBox mGameTypes;

    GameListPanel mGameList;
    MapInfoPanel mMapInfo;
    GameFilterPanel mFilterPanel{"filter_panel_grp", "filter_bar_grp", "filter_grp", "FilterButton"};
    GameRulesAndOptionsPanel mRules{"GameRulesAndOptionsGroup", "GameOptionsBarGroup", "GameOptionsBodyGroup",
                                    "FilterButton_1"};
    OnlinePlayerListSidePanel mPlayers{"PlayerGroup", "PlayerBarGroup", "PlayerBodyGroup", "FilterButton_2"};

    GameFilterSettings mFilter;
    GameListOrder mOrder;
    int mWaitBox = MessageBoxManager::NoBox;
    bool mIsRefreshPending = true;
    size_t mLoggedCount = 0; // of the games shown
};
