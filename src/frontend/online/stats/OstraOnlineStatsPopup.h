#pragma once

#include <array>

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/online/stats/ChainSort.h"
#include "frontend/panels/RankIconPanel.h"
#include "net/core/Listener.h"

/// A player's statistics: his best rank with each army, his own results on one page, his teams on another.
/// What is known is shown at once, the rest when the service has answered.
class OstraOnlineStatsPopup final : public FrontEndForm,
                                    public PlayerStatsRole,
                                    private Net::LeaderboardListener,
                                    private Net::AccountListener
{
public:
    static constexpr const char* Name = "OstraOnlineStatsPopup";

    OstraOnlineStatsPopup() : FrontEndForm(Name) {}

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

    void SetPlayer(const std::u16string& name, uint32_t page) override;
    void ShowUser(UserId user, uint32_t page);
    uint32_t GetPage() const override;

    /// None before the first.
    UserId GetUser() const { return mUser; }

private:
    class StatPanel final : public CollapsibleListPanel
    {
    public:
        explicit StatPanel(const char* name) : CollapsibleListPanel(name, OneOpen) {}
        void SetVisible(bool isVisible) { mList.SetVisible(isVisible); }
    };

    struct Tab
    {
        StatPanel list;
        UI::RadioButton button = {};
        UI::GenericWidget page = {};
    };

    void BindTab(uint32_t index, const char* button, const char* page);
    void BindSortButton(UI::Button& button, const char* name, SortPartyStats::Kind key);
    void SelectTab(uint32_t index);

    void Close();

    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
    void OnAccountEvent(const Net::AccountEvent& event) override;
    void FillPersonalTab(const Net::UserStats& stats);
    void ShowBestRanks(const std::vector<Net::StatsEntry>& entries);
    void RefreshTeamTab();
    void FillTeamTab(std::vector<Net::PartyStats> teams);

    std::array<Tab, 2> mTabs = {Tab{StatPanel("PersonalStats")}, Tab{StatPanel("TeamStats")}};
    std::array<RankIconPanel, 4> mRanks = {RankIconPanel("Allied"), RankIconPanel("Axis"),
                                           RankIconPanel("Allied_2"), RankIconPanel("Axis_2")}; // by army
    UI::Button mDismiss;
    UI::TextLabel mNameLabel, mWins, mLosses;
    UI::Button mByLevel, mByPosition, mByType, mByFaction;
    UI::ArtLabel mArrow;

    std::u16string mName;
    UserId mUser = UserId::None;
    ChainSort mTeamOrder; // stays from player to player
};
