#include "frontend/online/stats/LeaderboardRows.h"

#include "frontend/online/stats/StatsRow.h"
#include "ui/Ranks.h"

void LeaderboardCategoryData::BindWidgets(UI::CustomListBoxItem& row)
{
    row.RegisterProxy(mRankIcon, "RankIcon");
    row.RegisterProxy(mName, "Name");
    row.RegisterProxy(mWins, "Wins");
    row.RegisterProxy(mLosses, "Losses");
    row.RegisterProxy(mStreak, "Streak");
    row.RegisterProxy(mPosition, "LeaderboardPosition");
    row.RegisterProxy(mLevel, "Level");
    row.RegisterProxy(mOwnHighlight, "PlayerHighlight");
    row.RegisterProxy(mSearchHighlight, "PlayerSearchHighlight");
    row.RegisterProxy(mRelationship, "RelationshipIcon");
    row.RegisterProxy(mGroup, "LeaderboardListItemGroup");
    mGroup.BindButtonClicked([this](UI::Button*) { Stats::ShowRowMenu(mRow.members, mRow.id); });
}

float LeaderboardCategoryData::Update()
{
    const Net::StatsEntry& stats = mRow.stats;
    const RankInfo& rank = Ranks::GetRankInfo(stats.army, int(stats.level));
    mName.SetText(FEHelpers::JoinNames(mRow.members, Stats::TeamNameLength));
    mRankIcon.SetTexture(rank.texture.c_str());
    mLevel.SetText(Stats::GetLevelText(rank.level));
    mWins.SetText(Localizer::Number(stats.wins));
    mLosses.SetText(Localizer::Number(stats.losses));
    mStreak.SetText(Localizer::Number(stats.streak));
    mPosition.SetText(Stats::GetPlaceText(mRow.position));

    mOwnHighlight.SetVisible(FEHelpers::IsLocalUserInTeam(mRow.members));
    mSearchHighlight.SetVisible(mSearched != UserId::None &&
                                std::ranges::count(mRow.members, mSearched, &Net::NamedUserID::id) > 0);
    FEHelpers::SetTeamRelationshipIcon(mRow.members, mRelationship);
    for (UI::WidgetProxy* figure :
         std::initializer_list<UI::WidgetProxy*>{&mRankIcon, &mWins, &mLosses, &mStreak, &mLevel})
    {
        figure->SetVisible(!mRow.members.empty());
    }
    return Stats::GetHeight(mGroup);
}

float LeaderboardCategoryData::GetHeight(bool isCollapsed)
{
    mName.SetVisible(isCollapsed); // the members take its place
    return isCollapsed ? Stats::GetHeight(mGroup) : 0;
}

void LeaderboardItemData::BindWidgets(const std::string& nameWidget, const std::string& groupWidget)
{
    item.RegisterProxy(mName, nameWidget.c_str());
    item.RegisterProxy(mGroup, groupWidget.c_str());
    mGroup.BindButtonClicked([this](UI::Button*) { OnClicked(); });
}

float LeaderboardItemData::Update()
{
    mName.SetText(mMember.name);
    return Stats::GetHeight(mGroup);
}

void LeaderboardItemData::OnClicked() const
{
    Stats::ShowMemberMenu(mMember.name, mTeamKey, mMembers);
}
