#include "frontend/panels/RankIconPanel.h"

#include "frontend/core/FEHelpers.h"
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
    mLevel.SetText(Localizer::FormatText(levelText, Localizer::Number(std::int64_t(rank.level))));
    mMatchType.SetText(FEHelpers::GetAutomatchTypeName(matchType));
}
