#include "frontend/online/stats/OstraOnlineStatsScreen.h"

#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/stats/OstraOnlineStatsPopup.h"

OstraOnlineStatsScreen::OstraOnlineStatsScreen()
    : FrontEndForm("OstraOnlineStatsScreen"),
      mLeaderboard(std::bind_front(&OstraOnlineStatsScreen::RefreshTopLists, this))
{}

LocString OstraOnlineStatsScreen::GetTitle() const
{
    constexpr int leaderboards = 555161;
    return Localizer::GetString(leaderboards);
}

bool OstraOnlineStatsScreen::GetScreenTipId(int& title, int& text) const
{
    title = 551008;
    text = 551009;
    return true;
}

void OstraOnlineStatsScreen::BindWidgets()
{
    AddPanel(mLeaderboard);
    AddPanel(mHighestStreak);
    AddPanel(mMostWins);
    BindProxy(mSearch, "SearchButton");
    BindProxy(mSearchField, "SearchPlayerField");
    BindProxy(mViewStats, "ViewMyStatsButton");
    mSearch.BindButtonClicked([this](UI::Button*) { Search(); });
    mViewStats.BindButtonClicked([this](UI::Button*) { ShowStatsPopup(); });

    // While the field has the keyboard, the screen doesn't see Enter.
    mSearchField.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
        if (!isCancelled)
        {
            Search();
        }
    });
}

bool OstraOnlineStatsScreen::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    const bool isEnter = event.type == Plat::InputEvent::Press && event.key == Plat::Key_Enter;
    if (isEnter)
    {
        Search();
    }
    return isEnter;
}

void OstraOnlineStatsScreen::RefreshTopLists(uint32_t race, uint32_t matchType)
{
    mMostWins.Request(Net::Statistic::Wins, race, matchType);
    mHighestStreak.Request(Net::Statistic::Streak, race, matchType);
}

void OstraOnlineStatsScreen::Search()
{
    mLeaderboard.SearchPlayer(mSearchField.GetText());
}

/// With the player whom it showed last; before the first, with the local one.
void OstraOnlineStatsScreen::ShowStatsPopup()
{
    const auto* popup = GetFrontEnd()->FindForm<OstraOnlineStatsPopup>(OstraOnlineStatsPopup::Name);
    if (popup && popup->GetUser() != UserId::None)
    {
        GetFrontEnd()->ShowOverlayScreen(OstraOnlineStatsPopup::Name);
    }
    else
    {
        FEHelpers::ShowPlayerStats(FEHelpers::GetLocalUserName(), 0, true);
    }
}
