#pragma once

#include <array>

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/online/stats/LeaderboardRequest.h"
#include "net/core/Listener.h"

/// The leaderboard with the boxes that choose it. Rows are fetched in blocks and shown in pages, so most
/// turns of a page ask the service nothing.
class LeaderBoardListPanel final : public CollapsibleListPanel, private Net::LeaderboardListener
{
public:
    using BoardHandler = std::function<void(uint32_t race, uint32_t matchType)>;

    /// The handler is told of every board that is chosen.
    explicit LeaderBoardListPanel(BoardHandler onBoardChosen)
        : CollapsibleListPanel("LeaderboardList", OneOpen), mOnBoardChosen(std::move(onBoardChosen))
    {}

    void OnActivate(bool isActive) override;
    void Update(float seconds, bool isFirst, bool isTopMost) override;

    /// Turns to the page that has this player in its middle.
    void SearchPlayer(const std::u16string& name);

private:
    /// Item data of the filter box, and stored in profiles.
    enum Filter : uint32_t
    {
        AroundMe = 0,
        Friends = 1,
        Top = 2
    };

    static constexpr int PageRows = 15, BlockRows = 50;

    void BindExtraWidgets() override;

    void FillBoxes();
    void RebuildRaceBox();
    void RestoreSettings();
    void SaveSettings();
    uint32_t GetRace();
    uint32_t GetMatchType();
    uint32_t GetFilter();
    Net::Statistic GetStatistic() const;
    void OnChoiceChanged();

    /// isReset: the board or its order is another one.
    void RequestLeaderboard(bool isReset);
    void RequestFromTheStart();
    void RequestFriends();
    void EnterBusyState();
    void LeaveBusyState();

    void OnClickNext();
    void OnClickPrevious();
    void LimitPageButtons();

    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;
    void TakeFriends(const Net::LeaderboardPage& page);
    void TakeSurroundings(const Net::LeaderboardPage& page);

    void DisplayPage();
    void DisplayRange(int end, const std::vector<Net::LeaderboardRow>& rows, int start);
    void DisplayNoRecords();

    UI::TextComboBox mFilter;
    UI::CustomComboBox mMatchTypes, mRaces;
    UI::Button mNext, mPrevious;
    std::array<UI::Button, 4> mSortButtons;
    UI::GenericWidget mWaitGroup, mNoRecordsGroup;
    UI::TextLabel mViewLabel, mSortLabel;

    int mBlockStart = 0; // position of the first row that is held
    int mViewStart = 0;  // of the first that is shown
    int mTotal = 0;
    size_t mSortIndex = 0; // of the sort button
    std::u16string mSearchName;
    LeaderboardRequest mRequest;
    std::vector<Net::LeaderboardRow> mRows;
    bool mIsShown = false;      // its screen stays active on the other tabs, too
    bool mHoldsFriends = false; // they come all at once, however many they are
    BoardHandler mOnBoardChosen;
};
