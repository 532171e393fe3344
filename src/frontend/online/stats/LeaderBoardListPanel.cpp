#include "frontend/online/stats/LeaderBoardListPanel.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/stats/LeaderboardRows.h"
#include "frontend/online/stats/StatsRow.h"
#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "net/features/AccountInterface.h"
#include "net/features/RelationshipInterface.h"

namespace
{
/// No board has more places: what a lying service says beyond it would overflow the arithmetic of pages.
constexpr uint32_t mostPlaces = 1'000'000'000;

int LimitPlaces(uint32_t count)
{
    return int(std::min(count, mostPlaces));
}

uint32_t GetSelectedData(const UI::ListBox& list)
{
    return uint32_t(list.GetItemData(list.GetSelectedIndex()));
}

/// False, and the selection stays, when no item has the value.
bool SelectByData(UI::ListBox& list, int32_t value)
{
    const int index = list.FindItemData(uint32_t(value));
    if (index != UI::ListBox::LBI_Null)
    {
        list.SelectItem(index);
    }
    return index != UI::ListBox::LBI_Null;
}

void AddSides(UI::CustomListBox& list, int firstRace)
{
    for (const int side : {0, 1})
    {
        FEHelpers::AddRaceItem(list, FEHelpers::GetStatText(side), FEHelpers::GetTeamFlagTexture(side, true),
                               uint32_t(firstRace + side));
    }
}

void AddArmies(UI::CustomListBox& list, int mode)
{
    DLLSetupInterface* setup = ModInterface::i() ? ModInterface::i()->SetupGet() : nullptr;
    for (uint32_t i = 0; setup && i < setup->GetRaceCount(); ++i)
    {
        if (FEHelpers::IsRaceNameForKey(mode, setup->GetRaceName(i)))
        {
            FEHelpers::AddRaceItem(list, setup->GetRaceText(i), setup->GetRaceFlagTexture(i),
                                   setup->GetRaceId(i));
        }
    }
}
}

void LeaderBoardListPanel::BindExtraWidgets()
{
    BindProxy(mRaces, "RaceComboBox");
    BindProxy(mMatchTypes, "MatchTypeListBox");
    BindProxy(mFilter, "FilterComboBox");
    BindProxy(mNext, "NextPageButton");
    BindProxy(mPrevious, "PreviousPageButton");
    BindProxy(mWaitGroup, "WaitGroup");
    BindProxy(mNoRecordsGroup, "NoRecordsGroup");
    BindProxy(mViewLabel, "StatusViewLabel");
    BindProxy(mSortLabel, "StatusSortLabel");

    static constexpr const char* sortButtons[] = {"RankPlayerNameSortButton", "WinsSortButton",
                                                  "LossesSortButton", "StreakSortButton"};
    for (size_t i = 0; i < mSortButtons.size(); ++i)
    {
        BindProxy(mSortButtons[i], sortButtons[i]);
        mSortButtons[i].BindButtonClicked([this, i](UI::Button*) {
            mSortIndex = i;
            RequestFromTheStart();
        });
    }
    mRaces->BindListBoxSelChgdByUser([this](UI::ListBox*, int) {
        mOnBoardChosen(GetRace(), GetMatchType());
        OnChoiceChanged();
    });
    mMatchTypes->BindListBoxSelChgdByUser([this](UI::ListBox*, int) {
        RebuildRaceBox();
        mOnBoardChosen(GetRace(), GetMatchType());
        OnChoiceChanged();
    });
    mFilter->BindListBoxSelChgdByUser([this](UI::ListBox*, int) { OnChoiceChanged(); });

    // The second click of a double click is reported as a click, too, and turns the second page.
    mNext.BindButtonClicked([this](UI::Button*) { OnClickNext(); });
    mPrevious.BindButtonClicked([this](UI::Button*) { OnClickPrevious(); });

    LeaveBusyState();
    mNoRecordsGroup.Hide();
}

void LeaderBoardListPanel::OnActivate(bool isActive)
{
    if (isActive && GetForm()->GetFrontEnd()->CanSelectTab(TabBarForm::Statistics))
    {
        FillBoxes();
        RestoreSettings();
    }
    mIsShown = false;
}

/// Each visit of the tab may have news.
void LeaderBoardListPanel::Update(float, bool, bool)
{
    const bool isShown = !GetForm()->GetScreen()->IsHidden();
    if (!std::exchange(mIsShown, isShown) && isShown && mMatchTypes->GetCount() > 0)
    {
        mOnBoardChosen(GetRace(), GetMatchType());
        RequestLeaderboard(false);
    }
}

// Choosing the board ----------------------------------------------------------------------------------------

void LeaderBoardListPanel::FillBoxes()
{
    constexpr int top = 561500, friends = 561501, aroundMe = 561502;
    mMatchTypes->DeleteAllItems();
    FEHelpers::PopulateMatchTypes(mMatchTypes);
    mMatchTypes->SelectItem(0);
    RebuildRaceBox();

    mFilter->DeleteAllItems();
    mFilter->AddItem("", Localizer::GetString(top), Top);
    mFilter->AddItem("", Localizer::GetString(friends), Friends);
    mFilter->AddItem("", Localizer::GetString(aroundMe), AroundMe);
    mFilter->SelectItem(0);
}

void LeaderBoardListPanel::RebuildRaceBox()
{
    const uint32_t matchType = GetMatchType(), race = GetRace();
    const int mode = FEHelpers::MatchTypeToCategory(int(matchType));
    const bool isForTeams = MatchType::IsForArrangedTeams(int(matchType));
    const bool hasSides = isForTeams || mode == MatchCategory::Zezerereduv;

    // The selection stays where it goes on to mean the same.
    const bool isKept = race == Stats::AlliedSide || (race > Stats::AlliedSide) == hasSides;
    const int position = isKept ? std::max(mRaces->GetSelectedIndex(), 0) : 0;

    mRaces->DeleteAllItems();
    if (hasSides)
    {
        AddSides(*mRaces.GetCustomListBox(), isForTeams ? Stats::AlliedSide : 0);
    }
    else
    {
        AddArmies(*mRaces.GetCustomListBox(), mode);
    }
    mRaces->SelectItem(position < mRaces->GetCount() ? position : 0);
}

void LeaderBoardListPanel::RestoreSettings()
{
    const ProfileTable online("ostra_online_info");
    const ProfileTable settings("leaderboard_info");
    if (!settings)
    {
        return;
    }
    int32_t matchType = MatchType::OneAgainstOne, race = 0, filter = Top;
    LCGetInt(*settings, "MatchType", matchType);
    LCGetInt(*settings, "RaceId", race);
    LCGetInt(*settings, "FilterType", filter);

    SelectByData(*mMatchTypes.GetCustomListBox(), matchType);
    RebuildRaceBox();
    SelectByData(*mRaces.GetCustomListBox(), race);
    SelectByData(*mFilter.GetTextListBox(), filter);
}

void LeaderBoardListPanel::SaveSettings()
{
    const ProfileTable online("ostra_online_info");
    // Without types to choose from there is no choice that should replace the last one.
    if (const ProfileTable settings("leaderboard_info"); settings && mMatchTypes->GetCount() > 0)
    {
        LCSetInt(*settings, "RaceId", int32_t(GetRace()));
        LCSetInt(*settings, "FilterType", int32_t(GetFilter()));
        LCSetInt(*settings, "MatchType", int32_t(GetMatchType()));
    }
}

uint32_t LeaderBoardListPanel::GetRace()
{
    return GetSelectedData(*mRaces.GetCustomListBox());
}

uint32_t LeaderBoardListPanel::GetMatchType()
{
    return GetSelectedData(*mMatchTypes.GetCustomListBox());
}

uint32_t LeaderBoardListPanel::GetFilter()
{
    return GetSelectedData(*mFilter.GetTextListBox());
}

Net::Statistic LeaderBoardListPanel::GetStatistic() const
{
    using enum Net::Statistic;
    static constexpr Net::Statistic ofButton[] = {Rating, Wins, Losses, Streak};
    return ofButton[mSortIndex];
}

void LeaderBoardListPanel::OnChoiceChanged()
{
    mSearchName.clear();
    RequestFromTheStart();
    SaveSettings();
}

// Asking ----------------------------------------------------------------------------------------------------

void LeaderBoardListPanel::RequestFromTheStart()
{
    mViewStart = mBlockStart = 0;
    RequestLeaderboard(true);
}

void LeaderBoardListPanel::RequestLeaderboard(bool isReset)
{
    constexpr int sortedBy = 561505, firstOrder = 561506;
    mSortLabel.SetText(Localizer::FormatText(sortedBy, Localizer::GetString(firstOrder + int(mSortIndex))));
    if (GetFilter() == AroundMe && (isReset || mRows.empty()))
    {
        SearchPlayer(FEHelpers::GetLocalUserName());
        return;
    }
    if (GetFilter() == Friends)
    {
        RequestFriends();
    }
    else
    {
        mRequest.Send(Net::LeaderboardQuery{GetStatistic(), GetRace(), GetMatchType(), uint32_t(mBlockStart),
                                            BlockRows});
    }
    EnterBusyState();
}

void LeaderBoardListPanel::RequestFriends()
{
    std::vector<Net::Relationship> friends;
    if (Net::RelationshipInterface* relationships = FEOnline::Relationships())
    {
        relationships->GetRelationshipsOfType(Net::LocalController, Net::Relationship::Type::Friend, friends);
    }
    std::vector<std::u16string> names;
    for (const Net::Relationship& each : friends)
    {
        names.push_back(FEOnline::GetUserName(each.other));
    }
    names.push_back(FEHelpers::GetLocalUserName());
    mRequest.Send(Net::LeaderboardForUsersQuery{std::move(names), GetRace(), GetMatchType(), GetStatistic()});
}

void LeaderBoardListPanel::SearchPlayer(const std::u16string& name)
{
    mRequest.Send(Net::LeaderboardNearUserQuery{name, GetStatistic(), GetRace(), GetMatchType(),
                                                BlockRows / 2, BlockRows});
    mSearchName = name;
    EnterBusyState();
}

void LeaderBoardListPanel::EnterBusyState()
{
    mWaitGroup.Show();
    mNext.Disable();
    mPrevious.Disable();
    mNoRecordsGroup.Hide();
}

void LeaderBoardListPanel::LeaveBusyState()
{
    mWaitGroup.Hide();
    mNext.Enable();
    mPrevious.Enable();
    LimitPageButtons();
}

// Pages -----------------------------------------------------------------------------------------------------

void LeaderBoardListPanel::OnClickNext()
{
    dbTimeStampedTracefAux("LeaderBoardListPanel::OnClickNext()");
    mPrevious.Enable();
    mViewStart += PageRows;
    if (!mHoldsFriends && mViewStart + PageRows > mBlockStart + BlockRows)
    {
        mBlockStart = mViewStart;
        RequestLeaderboard(false);
        dbTimeStampedTracefAux("LeaderBoardListPanel::OnClickNext() - requested leaderboards");
    }
    else
    {
        DisplayPage();
    }
    LimitPageButtons();
}

void LeaderBoardListPanel::OnClickPrevious()
{
    dbTimeStampedTracefAux("LeaderBoardListPanel::OnClickPrevious()");
    mNext.Enable();
    mViewStart = std::max(mViewStart - PageRows, 0);
    if (mViewStart < mBlockStart)
    {
        mBlockStart = std::max(mViewStart + PageRows - BlockRows, 0); // the page ends its block
        RequestLeaderboard(false);
    }
    else
    {
        DisplayPage();
    }
    LimitPageButtons();
}

void LeaderBoardListPanel::LimitPageButtons()
{
    if (mViewStart == 0)
    {
        mPrevious.Disable();
    }
    if (mViewStart + PageRows >= mTotal)
    {
        mNext.Disable();
    }
}

// Answers ---------------------------------------------------------------------------------------------------

void LeaderBoardListPanel::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    if (const auto* block = mRequest.FindAnswer<Net::GetLeaderboardEvent>(event))
    {
        mRows = block->rows;
        mTotal = LimitPlaces(block->total);
    }
    else if (const auto* friends = mRequest.FindAnswer<Net::GetLeaderboardForUsersEvent>(event))
    {
        TakeFriends(*friends);
    }
    else if (const auto* surroundings = mRequest.FindAnswer<Net::GetLeaderboardNearUserEvent>(event))
    {
        TakeSurroundings(*surroundings);
    }
    else
    {
        return;
    }
    mHoldsFriends = event.As<Net::GetLeaderboardForUsersEvent>() != nullptr;
    DisplayPage();
    LeaveBusyState();
}

void LeaderBoardListPanel::TakeFriends(const Net::LeaderboardPage& page)
{
    mRows = page.rows;
    std::ranges::stable_sort(mRows, {}, &Net::LeaderboardRow::position);
    mTotal = int(mRows.size());
    mViewStart = mBlockStart = 0;
}

void LeaderBoardListPanel::TakeSurroundings(const Net::LeaderboardPage& page)
{
    constexpr int rowsAbove = PageRows / 2;
    mRows = page.rows;
    mTotal = LimitPlaces(page.total);
    if (mRows.empty())
    {
        mSearchName.clear();
        mViewStart = mBlockStart = 0;
        return;
    }
    mSearchName = page.user.name;
    const auto found = std::ranges::find_if(mRows, [&](const Net::LeaderboardRow& row) {
        return std::ranges::count(row.members, page.user.id, &Net::NamedUserID::id) > 0;
    });
    const int index = found == mRows.end() ? 0 : int(found - mRows.begin());
    mBlockStart = LimitPlaces(mRows.front().position);
    mViewStart = mBlockStart + std::max(index - rowsAbove, 0);
}

// Showing ---------------------------------------------------------------------------------------------------

void LeaderBoardListPanel::DisplayPage()
{
    if (mRows.empty())
    {
        DisplayNoRecords();
        return;
    }
    const int start = mViewStart - mBlockStart;
    DisplayRange(std::min(int(mRows.size()), start + PageRows), mRows, start);
}

void LeaderBoardListPanel::DisplayRange(int end, const std::vector<Net::LeaderboardRow>& rows, int start)
{
    constexpr int places = 561503;
    mViewLabel.SetText(Localizer::FormatText(places, Localizer::Number(mViewStart + 1),
                                             Localizer::Number(std::min(mTotal, mViewStart + PageRows))));
    if (start < 0 || start > end)
    {
        dbTimeStampedTracefAux("LeaderBoardListPanel::DisplayRange - start value is invalid [%d]", start);
        return;
    }
    if (end > std::ssize(rows))
    {
        dbTimeStampedTracefAux("LeaderBoardListPanel::DisplayRange - end value is invalid [%d]", end);
        return;
    }
    UserId searched = UserId::None;
    if (!mSearchName.empty())
    {
        FEOnline::Account()->GetUserID(mSearchName, searched);
    }
    mNoRecordsGroup.Hide();
    Clear();
    for (int id = 0; id < end - start; ++id)
    {
        const Net::LeaderboardRow& row = rows[size_t(start + id)];
        AddCategory(id, std::make_unique<LeaderboardCategoryData>(row, searched));
        for (const Net::NamedUserID& member : row.members)
        {
            AddSubItem(id, std::make_unique<LeaderboardItemData>(member, row));
        }
        SetCategoryExpanded(id, true);
    }
    if (start < end)
    {
        const Net::LeaderboardRow& first = rows[size_t(start)];
        dbTimeStampedTracefAux("LeaderBoardListPanel - places shown: %d, first %ws with %u won and %u lost",
                               end - start, FEHelpers::JoinNames(first.members, std::u16string::npos),
                               first.stats.wins, first.stats.losses);
    }
}

void LeaderBoardListPanel::DisplayNoRecords()
{
    constexpr int noRecords = 561504;
    mNoRecordsGroup.Show();
    mViewLabel.SetText(Localizer::GetString(noRecords));
    Clear();
}
