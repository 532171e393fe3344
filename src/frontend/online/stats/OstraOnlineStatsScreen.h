#pragma once

#include "frontend/core/FrontEndForm.h"
#include "frontend/online/stats/LeaderBoardListPanel.h"
#include "frontend/online/stats/TopLeaderboardPanel.h"

/// The tab of the leaderboards.
class OstraOnlineStatsScreen final : public FrontEndForm
{
public:
    OstraOnlineStatsScreen();

    LocString GetTitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;
    bool OnInput(UI::Screen*, const Plat::InputEvent& event) override;
    void BindWidgets() override;

private:
    void RefreshTopLists(uint32_t race, uint32_t matchType);
    void Search();
    void ShowStatsPopup();

    LeaderBoardListPanel mLeaderboard;
    TopLeaderboardPanel mHighestStreak{"HighestStreakAllies", "HighestStreakAllies"};
    TopLeaderboardPanel mMostWins{"MostWinsAllies", "MostWinsAllies"};
    UI::Button mSearch;
    UI::EditText mSearchField;
    UI::Button mViewStats;
};
