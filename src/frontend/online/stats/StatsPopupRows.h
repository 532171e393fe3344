#pragma once

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/online/stats/StatsRow.h"

/// What a player has reached in one type of match with one army.
class StatsCategoryData final : public CategoryDataItem
{
public:
    explicit StatsCategoryData(const Net::StatsEntry& entry) : mEntry(entry) {}

    void BindWidgets(UI::CustomListBoxItem& row) override;
    float Update() override;
    float GetHeight(bool) override { return mStats.GetHeight(); }
    bool HasToggle() const override { return false; }

private:
    Net::StatsEntry mEntry;
    StatsRow mStats;
    UI::TextLabel mArmy;
    UI::ArtLabel mFlag;
};

/// One of a player's teams, with its best entry; without any it has no height. When it is opened, his team
/// mates take the place of the names.
class TeamStatsCategoryData final : public CategoryDataItem
{
public:
    explicit TeamStatsCategoryData(Net::PartyStats team) : mTeam(std::move(team)) {}

    void BindWidgets(UI::CustomListBoxItem& row) override;
    float Update() override;
    float GetHeight(bool isCollapsed) override;
    bool HasToggle() const override { return mTeam.members.size() > 2 && !mTeam.entries.empty(); }

private:
    Net::PartyStats mTeam;
    StatsRow mStats;
    UI::TextLabel mMembers, mFaction;
    UI::Button mGroup;
};

class TeamStatsItemData final : public SubItemData
{
public:
    TeamStatsItemData(const Net::NamedUserID& member, const Net::PartyStats& team)
        : mMember(member), mTeamKey(team.party), mMembers(team.members)
    {}

    void BindWidgets() override;
    float Update() override;

private:
    void OnClicked() const { Stats::ShowMemberMenu(mMember.name, mTeamKey, mMembers); }

    Net::NamedUserID mMember;
    uint64_t mTeamKey;
    FEHelpers::Members mMembers;
    UI::TextLabel mName;
    UI::Button mGroup;
    UI::ArtLabel mRelationship;
};
