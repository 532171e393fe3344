#include "frontend/panels/RankIconPanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "kits/link/MatchType.h"
#include "net/features/LeaderboardInterface.h"
#include "ui/Ranks.h"

void RankIconPanel::BindWidgets()
{
    BindProxy(mGroup, ("Rank_" + mSuffix).c_str());
    BindProxy(mIcon, ("Rank_RankIcon_" + mSuffix).c_str());
    BindProxy(mLevel, ("Rank_RankLabel_" + mSuffix).c_str());
    BindProxy(mName, ("Rank_RankName_" + mSuffix).c_str());
    BindProxy(mMatchType, ("Rank_Label_" + mSuffix).c_str());
}

void RankIconPanel::SetRank(int matchType, const RankInfo& rank)
{
    constexpr int levelText = 556008;
    mIcon.SetTexture(rank.texture.c_str());
    mName.SetText(rank.displayName);
    mLevel.SetText(Localizer::FormatText(levelText, Localizer::Number(int64_t(rank.level))));
    mMatchType.SetText(FEHelpers::GetAutomatchTypeName(matchType));
}

bool IsRankedMatchType(int matchType)
{
    return !MatchType::IsHosted(matchType);
}

void ShowPlayerRank(UI::TextLabel& icon, UserId player)
{
    Net::UserStats stats;
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->GetUserStats(player, false, stats);
    }
    const auto ranked = std::ranges::find_if(stats.entries, IsRankedMatchType, &Net::StatsEntry::matchType);
    const Net::StatsEntry shown = ranked != stats.entries.end()
                                      ? *ranked
                                      : Net::StatsEntry{.matchType = MatchType::Basic, .army = 0, .level = 1};
    FEHelpers::SetRankWidgets(&icon, nullptr, int(shown.level), shown.army, shown.matchType);
}
