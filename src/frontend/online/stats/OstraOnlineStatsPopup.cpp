#include "frontend/online/stats/OstraOnlineStatsPopup.h"

#include "frontend/core/FEOnline.h"
#include "frontend/online/stats/StatsPopupRows.h"
#include "net/features/AccountInterface.h"
#include "net/features/LeaderboardInterface.h"
#include "ui/Ranks.h"

namespace
{
constexpr uint32_t personalTab = 0, teamTab = 1;

/// Ranked entries first, each kind with its highest level first.
std::vector<Net::StatsEntry> SortBestFirst(std::vector<Net::StatsEntry> entries)
{
    std::ranges::stable_sort(entries, std::greater(), [](const Net::StatsEntry& entry) {
        const bool isRanked = IsRankedMatchType(entry.matchType);
        return std::tuple(isRanked, entry.level, isRanked ? entry.rating : 0);
    });
    return entries;
}
}

void OstraOnlineStatsPopup::BindWidgets()
{
    BindProxy(mNameLabel, "lblPlayerName");
    BindProxy(mWins, "lbWins_Total");
    BindProxy(mLosses, "lbLosses_Total");
    for (RankIconPanel& rank : mRanks)
    {
        AddPanel(rank);
    }
    BindProxy(mDismiss, "btnDismiss");
    mDismiss.BindButtonClicked([this](UI::Button*) { Close(); });

    BindTab(personalTab, "tabPersonalStats", "grpPersonalStat");
    BindTab(teamTab, "tabTeamStats", "grpTeamStat");
    SelectTab(personalTab);

    BindSortButton(mByLevel, "BestLevelSortButton", SortPartyStats::SortStatsLevel);
    BindSortButton(mByPosition, "BestPositionSortButton", SortPartyStats::SortStatsPosition);
    BindSortButton(mByType, "TypeSortButton", SortPartyStats::SortStatsMatchType);
    BindSortButton(mByFaction, "FactionSortButton", SortPartyStats::SortStatsFaction);
    BindProxy(mArrow, "OrderWidget");
    FEHelpers::ShowDropArrow(mArrow, mByPosition, mTeamOrder.IsDescending());
}

bool OstraOnlineStatsPopup::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    const bool isClosed = Stats::IsDismissKey(event);
    if (isClosed)
    {
        Close();
    }
    return isClosed;
}

void OstraOnlineStatsPopup::Close()
{
    mName.clear();
    Stats::Dismiss(Name);
}

void OstraOnlineStatsPopup::BindTab(uint32_t index, const char* button, const char* page)
{
    Tab& tab = mTabs[index];
    BindProxy(tab.button, button);
    BindProxy(tab.page, page);
    AddPanel(tab.list);
    tab.button.BindRadioButtonClickedByUser([this, index](UI::RadioButton*, bool isChecked) {
        if (isChecked)
        {
            SelectTab(index);
        }
    });
}

void OstraOnlineStatsPopup::BindSortButton(UI::Button& button, const char* name, SortPartyStats::Kind key)
{
    BindProxy(button, name);
    button.BindButtonClicked([this, key](UI::Button* clicked) {
        mTeamOrder.Choose(key);
        RefreshTeamTab();
        FEHelpers::ShowDropArrow(mArrow, *clicked, mTeamOrder.IsDescending());
    });
}

void OstraOnlineStatsPopup::SelectTab(uint32_t index)
{
    for (uint32_t i = 0; i < mTabs.size(); ++i)
    {
        mTabs[i].list.SetVisible(i == index);
        mTabs[i].page.SetVisible(i == index);
        mTabs[i].button.SetChecked(i == index);
    }
}

uint32_t OstraOnlineStatsPopup::GetPage() const
{
    return uint32_t(FEHelpers::FirstVisibleOfTwo(mTabs[personalTab].page, mTabs[teamTab].page));
}

void OstraOnlineStatsPopup::SetPlayer(const std::u16string& name, uint32_t page)
{
    UserId user = UserId::None;
    if (Net::AccountInterface* account = FEOnline::Account())
    {
        account->GetUserID(name, user);
    }
    mName = name;
    ShowUser(user, page);
}

void OstraOnlineStatsPopup::ShowUser(UserId user, uint32_t page)
{
    mUser = user;
    Net::UserStats stats;
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->GetUserStats(user, true, stats);
    }
    FillPersonalTab(stats);
    RefreshTeamTab();
    SelectTab(page);
}

void OstraOnlineStatsPopup::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    if (mUser == UserId::None)
    {
        return;
    }
    if (const auto* own = event.As<Net::GetUserStatsEvent>(); own && own->stats.user == mUser)
    {
        FillPersonalTab(own->stats);
        RefreshTeamTab();
    }
    else if (const auto* teams = event.As<Net::GetPartyStatsByUserIDEvent>();
             teams && teams->user.id == mUser)
    {
        FillTeamTab(teams->parties);
    }
}

/// A player whom nobody has named before is known only after a while.
void OstraOnlineStatsPopup::OnAccountEvent(const Net::AccountEvent& event)
{
    const auto* found = event.As<Net::GetUserIDEvent>();
    if (found && mUser == UserId::None && !mName.empty() && Localizer::CompareEqual(found->user.name, mName))
    {
        ShowUser(found->user.id, GetPage());
    }
}

void OstraOnlineStatsPopup::FillPersonalTab(const Net::UserStats& stats)
{
    StatPanel& list = mTabs[personalTab].list;
    list.Clear();
    mNameLabel.SetText(stats.name.empty() ? mName : stats.name); // a record that is awaited has no name

    const std::vector<Net::StatsEntry> entries = SortBestFirst(stats.entries);
    int64_t wins = 0, losses = 0;
    for (int id = 0; id < std::ssize(entries); ++id)
    {
        const Net::StatsEntry& entry = entries[size_t(id)];
        if (entry.army % Stats::AlliedSide < Ranks::GetRaceCount())
        {
            list.AddCategory(id, std::make_unique<StatsCategoryData>(entry));
            wins += entry.wins;
            losses += entry.losses;
        }
    }
    ShowBestRanks(entries);
    mWins.SetText(Localizer::Number(wins));
    mLosses.SetText(Localizer::Number(losses));
}

void OstraOnlineStatsPopup::ShowBestRanks(const std::vector<Net::StatsEntry>& entries)
{
    for (int army = 0; army < std::ssize(mRanks); ++army)
    {
        const RankInfo* best = &Ranks::GetRankInfo(army, 1);
        int matchType = 0;
        for (const Net::StatsEntry& entry : entries)
        {
            if (entry.army == army && army < Ranks::GetRaceCount() && IsRankedMatchType(entry.matchType) &&
                int(entry.level) > best->level)
            {
                best = &Ranks::GetRankInfo(army, int(entry.level));
                matchType = entry.matchType;
            }
        }
        mRanks[size_t(army)].SetRank(matchType, *best);
    }
}

void OstraOnlineStatsPopup::RefreshTeamTab()
{
    std::vector<Net::PartyStats> teams;
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->GetPartyStatsForUser(mUser, teams);
    }
    FillTeamTab(std::move(teams));
}

void OstraOnlineStatsPopup::FillTeamTab(std::vector<Net::PartyStats> teams)
{
    StatPanel& list = mTabs[teamTab].list;
    list.Clear();
    mTeamOrder.Sort(teams);
    for (int id = 0; const Net::PartyStats& team : teams)
    {
        list.AddCategory(id, std::make_unique<TeamStatsCategoryData>(team));
        for (const Net::NamedUserID& member : team.members)
        {
            if (member.id != mUser)
            {
                list.AddSubItem(id, std::make_unique<TeamStatsItemData>(member, team));
            }
        }
        list.SetCategoryExpanded(id++, true);
    }
}
