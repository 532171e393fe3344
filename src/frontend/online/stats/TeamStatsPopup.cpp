#include "frontend/online/stats/TeamStatsPopup.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/link/MatchType.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/Queries.h"
#include "ui/Ranks.h"

namespace
{
/// 0, which has no name, for a size that no arranged team has.
int GetMatchTypeOfTeam(size_t members)
{
    return members >= 2 && members <= 4 ? MatchType::ArrangedTwoAgainstTwo + int(members - 2)
                                        : MatchType::Basic;
}
}

void TeamStatsPopup::BindWidgets()
{
    BindProxy(mDismiss, "btnDismiss");
    mDismiss.BindButtonClicked([](UI::Button*) { Stats::Dismiss(Name); });
    for (RankIconPanel& rank : mRanks)
    {
        AddPanel(rank);
    }
    for (PlayerInfoPanel& member : mMembers)
    {
        AddPanel(member);
    }
    BindProxy(mList, "TeamStats");
    BindProxy(mNameLabel, "lblTeamName");
    BindProxy(mWins, "lbWins_AccHistory");
    BindProxy(mLosses, "lbLosses_AccHistory");
}

bool TeamStatsPopup::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    const bool isClosed = Stats::IsDismissKey(event);
    if (isClosed)
    {
        Stats::Dismiss(Name);
    }
    return isClosed;
}

void TeamStatsPopup::SetTeam(uint64_t teamKey)
{
    constexpr int reading = 550029;
    mTeamKey = teamKey;
    Reset();
    Net::LeaderboardInterface* boards = FEOnline::Leaderboard();
    if (Net::PartyStats team; boards && boards->GetPartyStats(teamKey, team))
    {
        Fill(team);
    }
    else
    {
        mNameLabel.SetText(Localizer::GetString(reading));
    }
}

void TeamStatsPopup::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    // Teams are fetched in batches, and for other screens as well.
    if (const auto* team = event.As<Net::GetPartyStatsEvent>(); team && team->stats.party == mTeamKey)
    {
        Fill(team->stats);
    }
}

void TeamStatsPopup::Reset()
{
    constexpr int oneAgainstOne = 1;
    ClearPlayerList();
    for (int side = 0; RankIconPanel & rank : mRanks)
    {
        rank.SetRank(oneAgainstOne, Ranks::GetRankInfo(side++, 1));
    }
    std::ranges::for_each(mMembers, &PlayerInfoPanel::Hide);
    for (UI::TextLabel* label : {&mNameLabel, &mWins, &mLosses})
    {
        label->SetText({});
    }
}

void TeamStatsPopup::Fill(const Net::PartyStats& team)
{
    for (size_t i = 0; i < mMembers.size(); ++i)
    {
        if (i < team.members.size())
        {
            mMembers[i].SetMember(team.members[i]);
        }
        else
        {
            mMembers[i].Hide();
        }
    }
    for (int side = Stats::AlliedSide; RankIconPanel & rank : mRanks)
    {
        const auto best = std::ranges::find(team.entries, side, &Net::StatsEntry::army);
        const bool hasPlayed = best != team.entries.end();
        rank.SetRank(hasPlayed ? best->matchType : GetMatchTypeOfTeam(team.members.size()),
                     Ranks::GetRankInfo(side++, hasPlayed ? int(best->level) : 1));
    }

    ClearPlayerList();
    int64_t wins = 0, losses = 0;
    for (const Net::StatsEntry& entry : team.entries)
    {
        AddRow(entry);
        wins += entry.wins;
        losses += entry.losses;
    }
    mNameLabel.SetText(FEHelpers::JoinNames(team.members, Stats::TeamNameLength));
    mWins.SetText(Localizer::Number(wins));
    mLosses.SetText(Localizer::Number(losses));
}

void TeamStatsPopup::AddRow(const Net::StatsEntry& entry)
{
    Row& row = *mRows.emplace_back(std::make_unique<Row>());
    row.stats.RegisterOn(row.item, "teamStats");
    row.item.RegisterProxy(row.faction, "lbFaction_teamStats");
    mList.BindCustomItem(mList.AddItem(""), row.item);
    row.stats.Show(entry);
    row.faction.SetText(Stats::GetSideName(entry.army));
}

void TeamStatsPopup::ClearPlayerList()
{
    mList.DeleteAllItems();
    mRows.clear();
}

// One member ------------------------------------------------------------------------------------------------

void TeamStatsPopup::PlayerInfoPanel::BindWidgets()
{
    const auto bind = [this](UI::WidgetProxy& proxy, const char* name) {
        BindProxy(proxy, (name + mSuffix).c_str());
    };
    bind(mName, "Name_");
    bind(mLevel, "Level_");
    bind(mRankIcon, "RankIcon_");
    bind(mRelationship, "RelationshipIcon_");
    bind(mHighlight, "PlayerHighlight_");
    bind(mGroup, "TeamMember_");
    mGroup.BindButtonClicked([this](UI::Button*) {
        FEHelpers::ShowPlayerPopupMenu(mMember.name, UIFrontEnd::Get()->GetPlayerActionContext(),
                                       FEHelpers::AllPlayerItems & ~FEHelpers::ChatItems);
    });
}

void TeamStatsPopup::PlayerInfoPanel::SetMember(const Net::NamedUserID& member)
{
    mMember = member;
    mName.SetText(member.name);
    Net::UserStats stats;
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->GetUserStats(member.id, false, stats);
    }
    ShowRank(stats);
    mHighlight.SetVisible(Net::IsLocalUserID(member.id));
    FEHelpers::SetRelationshipIcon(mRelationship, member.id);
    mGroup.Show();
}

void TeamStatsPopup::PlayerInfoPanel::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    if (const auto* own = event.As<Net::GetUserStatsEvent>(); own && own->stats.user == mMember.id)
    {
        ShowRank(own->stats);
    }
}

void TeamStatsPopup::PlayerInfoPanel::ShowRank(const Net::UserStats& stats)
{
    const Net::StatsEntry best = stats.entries.empty()
                                     ? Net::StatsEntry{.matchType = 0, .army = 0, .level = 1}
                                     : stats.entries.front();
    FEHelpers::SetRankWidgets(&mRankIcon, &mLevel, int(best.level), best.army, best.matchType);
}
