#include "frontend/online/stats/StatsPopupRows.h"

void StatsCategoryData::BindWidgets(UI::CustomListBoxItem& row)
{
    mStats.RegisterOn(row, "personalStats");
    row.RegisterProxy(mArmy, "lbArmy_personalStats");
    row.RegisterProxy(mFlag, "artFlag_personalStats");
}

float StatsCategoryData::Update()
{
    const bool isSide = mEntry.army >= Stats::AlliedSide;
    mStats.Show(mEntry);
    mFlag.SetTexture(FEHelpers::GetTeamFlagTexture(mEntry.army, isSide).c_str());
    mArmy.SetText(isSide ? Stats::GetSideName(mEntry.army)
                         : FEHelpers::GetRaceOrSideText(mEntry.army, false));
    return mStats.GetHeight();
}

void TeamStatsCategoryData::BindWidgets(UI::CustomListBoxItem& row)
{
    mStats.RegisterOn(row, "teamStats");
    row.RegisterProxy(mMembers, "lbTeamMembers_teamStats");
    row.RegisterProxy(mFaction, "lbFaction_teamStats");
    row.RegisterProxy(mGroup, "ItemGroup_teamStats");
    mGroup.BindButtonClicked([this](UI::Button*) { Stats::ShowRowMenu(mTeam.members, mTeam.party); });
}

float TeamStatsCategoryData::Update()
{
    mGroup.SetVisible(!mTeam.entries.empty()); // or it would lie over the next row
    if (mTeam.entries.empty())
    {
        return 0;
    }
    mMembers.SetText(FEHelpers::JoinNames(mTeam.members, Stats::TeamNameLength));
    mFaction.SetText(Stats::GetSideName(mTeam.entries.front().army));
    mStats.Show(mTeam.entries.front());
    return mStats.GetHeight();
}

float TeamStatsCategoryData::GetHeight(bool isCollapsed)
{
    mMembers.SetVisible(isCollapsed);
    return isCollapsed && !mTeam.entries.empty() ? mStats.GetHeight() : 0;
}

void TeamStatsItemData::BindWidgets()
{
    item.RegisterProxy(mName, "SubItemName");
    item.RegisterProxy(mGroup, "ItemGroup");
    item.RegisterProxy(mRelationship, "RelationshipIcon");
    mGroup.BindButtonClicked([this](UI::Button*) { OnClicked(); });
}

float TeamStatsItemData::Update()
{
    mName.SetText(mMember.name);
    FEHelpers::SetRelationshipIcon(mRelationship, mMember.id);
    return Stats::GetHeight(mGroup);
}
