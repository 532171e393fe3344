#pragma once

#include "frontend/core/CollapsibleListPanel.h"
#include "net/features/LeaderboardInterface.h"

/// One place of the leaderboard: a player, or a team that opens to its members.
class LeaderboardCategoryData final : public CategoryDataItem
{
public:
    /// searched: the player who is marked as found, or None.
    LeaderboardCategoryData(Net::LeaderboardRow row, UserId searched)
        : mRow(std::move(row)), mSearched(searched)
    {}

    void BindWidgets(UI::CustomListBoxItem& row) override;
    float Update() override;
    float GetHeight(bool isCollapsed) override;
    bool HasToggle() const override { return mRow.members.size() > 1; }

private:
    Net::LeaderboardRow mRow;
    UserId mSearched;

    UI::ArtLabel mRankIcon, mRelationship;
    UI::TextLabel mName, mWins, mLosses, mStreak, mPosition, mLevel;
    UI::GenericWidget mOwnHighlight, mSearchHighlight;
    UI::Button mGroup;
};

/// A member of a team on a board.
class LeaderboardItemData : public SubItemData
{
public:
    LeaderboardItemData(const Net::NamedUserID& member, const Net::LeaderboardRow& team)
        : mMember(member), mTeamKey(team.id), mMembers(team.members)
    {}

    void BindWidgets() override { BindWidgets("SubItemName", "ItemGroup"); }
    float Update() override;

protected:
    void BindWidgets(const std::string& nameWidget, const std::string& groupWidget);

    UI::TextLabel mName;

private:
    void OnClicked() const;

    Net::NamedUserID mMember;
    uint64_t mTeamKey;
    std::vector<Net::NamedUserID> mMembers;
    UI::Button mGroup;
};
