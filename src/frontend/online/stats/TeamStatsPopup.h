#pragma once

#include <array>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/online/stats/StatsRow.h"
#include "frontend/panels/RankIconPanel.h"
#include "net/core/Listener.h"

/// An arranged team's statistics: its members, its rank on either side, and its results.
class TeamStatsPopup final : public FrontEndForm, public TeamStatsRole, private Net::LeaderboardListener
{
public:
    static constexpr const char* Name = "TeamStatsPopup";

    TeamStatsPopup() : FrontEndForm(Name) {}

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;
    void SetTeam(uint64_t teamKey) override;

private:
    /// One member, with his own best rank.
    class PlayerInfoPanel final : public FrontEndPanel, private Net::LeaderboardListener
    {
    public:
        explicit PlayerInfoPanel(std::string suffix) : mSuffix(std::move(suffix)) {}

        void BindWidgets() override;
        void SetMember(const Net::NamedUserID& member);
        void Hide() { mGroup.Hide(); }

    private:
        void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
        void ShowRank(const Net::UserStats& stats);

        std::string mSuffix;
        UI::TextLabel mName, mLevel, mRankIcon;
        UI::GenericWidget mRelationship, mHighlight;
        UI::Button mGroup;
        Net::NamedUserID mMember;
    };

    struct Row
    {
        StatsRow stats;
        UI::TextLabel faction;
        UI::CustomListBoxItem item;
    };

    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
    void Reset();
    void Fill(const Net::PartyStats& team);
    void AddRow(const Net::StatsEntry& entry);
    void ClearPlayerList();

    UI::TextLabel mNameLabel;
    UI::Button mDismiss;
    UI::TextLabel mWins, mLosses;
    std::array<RankIconPanel, 2> mRanks = {RankIconPanel("Allied"), RankIconPanel("Axis")};
    std::array<PlayerInfoPanel, 4> mMembers = {PlayerInfoPanel("0"), PlayerInfoPanel("1"),
                                               PlayerInfoPanel("2"), PlayerInfoPanel("3")};
    UI::CustomListBox mList;
    std::vector<std::unique_ptr<Row>> mRows;
    uint64_t mTeamKey = Net::PartyStats::NoParty;
};
