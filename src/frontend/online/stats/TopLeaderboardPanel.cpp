#include "frontend/online/stats/TopLeaderboardPanel.h"

#include "frontend/online/stats/LeaderboardRows.h"
#include "frontend/online/stats/StatsRow.h"
#include "ui/Ranks.h"

namespace
{
/// When a team is opened, its members take the place of its name.
class TopLeaderboardCategoryData final : public CategoryDataItem
{
public:
    TopLeaderboardCategoryData(Net::LeaderboardRow row, Net::Statistic statistic, std::string prefix)
        : mRow(std::move(row)), mStatistic(statistic), mPrefix(std::move(prefix))
    {}

    void BindWidgets(UI::CustomListBoxItem& row) override
    {
        const auto add = [&](UI::WidgetProxy& proxy, const char* name) {
            row.RegisterProxy(proxy, (mPrefix + name).c_str());
        };
        add(mRankIcon, "_RankIcon");
        add(mName, "_PlayerName");
        add(mValue, "_Stat");
        add(mLevel, "_Level");
        add(mPosition, "_LeaderboardPositio");
        add(mRelationship, "_RelationshipIcon");
        add(mHighlight, "_Highlight");
        add(mGroup, "_ItemGroup");
        mGroup.BindButtonClicked([this](UI::Button*) { Stats::ShowRowMenu(mRow.members, mRow.id); });
    }

    float Update() override
    {
        constexpr size_t nameLength = 20;
        const RankInfo& rank = Ranks::GetRankInfo(mRow.stats.army, int(mRow.stats.level));
        mName.SetText(FEHelpers::JoinNames(mRow.members, nameLength));
        mRankIcon.SetTexture(rank.texture.c_str());
        mLevel.SetText(Stats::GetLevelText(rank.level));
        mPosition.SetText(Stats::GetPlaceText(mRow.position));
        mValue.SetText(Localizer::Number(GetValue()));
        mRelationship.Hide();
        mHighlight.Hide();
        mLevel.SetVisible(!mRow.members.empty());
        mRankIcon.SetVisible(!mRow.members.empty());
        return Stats::GetHeight(mGroup);
    }

    float GetHeight(bool isCollapsed) override
    {
        mName.SetVisible(isCollapsed);
        return isCollapsed ? Stats::GetHeight(mGroup) : 0;
    }

    bool HasToggle() const override { return mRow.members.size() > 1; }

private:
    int64_t GetValue() const
    {
        switch (mStatistic)
        {
        case Net::Statistic::Wins:
            return mRow.stats.wins;
        case Net::Statistic::Losses:
            return mRow.stats.losses;
        case Net::Statistic::Streak:
            return mRow.stats.streak;
        default:
            return 0;
        }
    }

    Net::LeaderboardRow mRow;
    Net::Statistic mStatistic;
    std::string mPrefix;

    UI::ArtLabel mRankIcon, mRelationship;
    UI::TextLabel mName, mValue, mLevel, mPosition, mHighlight;
    UI::Button mGroup;
};

class TopLeaderboardItemData final : public LeaderboardItemData
{
public:
    TopLeaderboardItemData(const Net::NamedUserID& member, const Net::LeaderboardRow& team,
                           std::string prefix)
        : LeaderboardItemData(member, team), mPrefix(std::move(prefix))
    {}

    void BindWidgets() override
    {
        LeaderboardItemData::BindWidgets(mPrefix + "_SubItem_PlayerName", mPrefix + "_SubItem_ItemGroup");
    }

    float Update() override
    {
        LeaderboardItemData::Update();
        return Stats::GetHeight(mName);
    }

private:
    std::string mPrefix;
};
}

void TopLeaderboardPanel::Request(Net::Statistic statistic, uint32_t race, uint32_t matchType)
{
    constexpr uint32_t rowCount = 5;
    mStatistic = statistic;
    mRequest.Send(Net::LeaderboardQuery{statistic, race, matchType, 0, rowCount});
}

void TopLeaderboardPanel::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    const Net::LeaderboardPage* page = mRequest.FindAnswer<Net::GetLeaderboardEvent>(event);
    if (!page)
    {
        return;
    }
    Clear();
    for (int id = 0; const Net::LeaderboardRow& row : page->rows)
    {
        AddCategory(id, std::make_unique<TopLeaderboardCategoryData>(row, mStatistic, mPrefix));
        for (const Net::NamedUserID& member : row.members)
        {
            AddSubItem(id, std::make_unique<TopLeaderboardItemData>(member, row, mPrefix));
        }
        SetCategoryExpanded(id++, true);
    }
}
