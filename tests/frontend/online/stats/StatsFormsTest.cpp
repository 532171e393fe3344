/*
 * Drives the leaderboard and its popups through the real menus against a service with sample
 * players. A test starts signed in as a player in the middle, with the first page loaded. The
 * helpers click as a player would and then wait for the service, so the lists can be read right
 * after them. Expected names and figures come from the same samples the service uses. Some tests
 * look at the waiting sign themselves, since whether a request was made is part of what they
 * check.
 */
#include "tests/frontend/online/ServedMenus.h"

#include "frontend/core/ProfileTable.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/RelationshipInterface.h"

namespace
{
constexpr const char *Board = "OstraOnlineStatsScreen", *List = "LeaderboardList", *Menu = "DynamicPopupMenu";
constexpr const char *OfPlayer = "OstraOnlineStatsPopup", *OfTeam = "TeamStatsPopup";
constexpr int Me = 60;

using Texts = std::vector<std::u16string>;

std::u16string Name(int sample)
{
    return SampleRanks::GetName(sample);
}

// Samples count from 0 and places from 1, so Names(105, 15) gives the players at places 106 to
// 120.
Texts Names(int first, int count)
{
    Texts names;
    while (std::ssize(names) < count)
    {
        names.push_back(Name(first++));
    }
    return names;
}

/// The leaderboards of a player in the middle of the board, with the first page shown.
class Statistics : public ServedMenusTest
{
protected:
    void SetUp() override
    {
        // A failed ASSERT leaves just the function it stands in. Without this wrapper the set-up
        // would go on without a signed-in player.
        ASSERT_NO_FATAL_FAILURE(ServedMenusTest::SetUp());
        ASSERT_NO_FATAL_FAILURE(SignIn(Me));
        Open();
    }

    void Open()
    {
        run.GetMenus().EnterOnlineTabs(UIFrontEnd::GameList, TabBarForm::Statistics);
        run->RunFrame(); // which asks
        // Both conditions are needed: the waiting sign must be gone and the rows must be filled.
        ASSERT_TRUE(RunUntil([] { return !IsBusy() && !Column(Board, List, "Name").empty(); }));
    }

    static bool IsBusy() { return UI::GenericWidget(Board, "WaitGroup").IsVisible(); }

    /// True when the service had to be asked.
    bool AwaitAnswer()
    {
        // Has to be read before the wait, after which the sign is hidden in any case. A page that
        // is already held never shows it, and the result is false.
        const bool wasBusy = IsBusy();
        EXPECT_TRUE(RunUntil([] { return !IsBusy(); }));
        return wasBusy;
    }

    bool Press(const char* button)
    {
        run.Click(Board, button);
        return AwaitAnswer();
    }

    void Choose(const char* combo, uint32_t data)
    {
        // The combo boxes are of two kinds. Both proxies are tried with the same name, and the one
        // that is bound supplies the list.
        UI::CustomComboBox rows(Board, combo);
        UI::TextComboBox texts(Board, combo);
        UI::ListBox& list =
            rows.IsBound() ? static_cast<UI::ListBox&>(*rows.GetCustomListBox()) : *texts.GetTextListBox();
        ASSERT_GE(list.FindItemData(data), 0) << combo << ' ' << data;
        // The first click opens the list; the item's rectangle is asked for after that, when the
        // list is in place.
        run.Click(Board, combo);
        run.Click(list.GetItemRect(list.FindItemData(data)));
        AwaitAnswer();
    }

    void Search(std::string_view name)
    {
        // Typing adds to what is in the field, so the name of an earlier search has to go first.
        UI::EditText(Board, "SearchPlayerField").SetText({});
        run.Click(Board, "SearchPlayerField");
        run->Type(name);
        run->Press(Plat::Key_Enter);
        run.Settle();
        AwaitAnswer();
    }

    static Texts Column(const char* screen, const char* list, const char* label)
    {
        Texts texts;
        for (int row = 0; row < UI::CustomListBox(screen, list).GetCount(); ++row)
        {
            texts.push_back(InListRow<UI::TextLabel>(screen, list, row, label)->GetText());
        }
        return texts;
    }

    // Gives the rows in which the marking widget is visible, so a test can check both where the
    // mark is and that no other row has it.
    static std::vector<int> RowsWith(const char* mark)
    {
        std::vector<int> rows;
        for (int row = 0; row < UI::CustomListBox(Board, List).GetCount(); ++row)
        {
            if (InListRow<UI::GenericWidget>(Board, List, row, mark)->IsVisible())
            {
                rows.push_back(row);
            }
        }
        return rows;
    }

    static std::u16string GetRange() { return MenusRun::GetText(Board, "StatusViewLabel"); }
    static bool IsEnabled(const char* button) { return UI::Button(Board, button).IsEnabled(); }

    /// Clicks there, and then the item of the menu that opens.
    void UseMenu(const UI::Rect2f& where, int textId)
    {
        run.Click(where);
        ASSERT_TRUE(run.IsShown(Menu));
        const UI::TextListBox items(Menu, "PopupListBox");
        for (int i = 0; i < items.GetCount(); ++i)
        {
            // The items are compared by their text in the current language, so the order of the
            // menu doesn't matter.
            if (items.GetItemText(i) == Localizer::GetString(textId))
            {
                const UI::Rect2f item = items.GetItemRect(i);
                run.Click(item);
                // Leaves at once, as the menu has done its work and the failure below is for a
                // menu without the item.
                return;
            }
        }
        FAIL() << "the menu has no item " << textId;
    }

    static constexpr int PlayerStatistics = 558008, TeamStatistics = 563130;
    static constexpr uint32_t AroundMe = 0, Friends = 1, TeamsOfThree = 6;
};
}

TEST_F(Statistics, PagesTurnThroughAllRanksAndAskOnlyWhenTheyLeaveTheirBlock)
{
    EXPECT_FALSE(IsEnabled("PreviousPageButton"));
    std::vector<int> asked;
    // Starts at 15, because the first page is on the screen already.
    for (int first = 15; first < SampleRanks::Count; first += 15)
    {
        if (Press("NextPageButton"))
        {
            asked.push_back(first);
        }
        ASSERT_EQ(Column(Board, List, "Name"), Names(first, 15));
    }
    EXPECT_EQ(GetRange(), u"Places 106 to 120");
    EXPECT_EQ(Column(Board, List, "LeaderboardPosition").back(), u"120");
    EXPECT_FALSE(IsEnabled("NextPageButton"));

    for (int first = 90; first >= 0; first -= 15)
    {
        if (Press("PreviousPageButton"))
        {
            asked.push_back(first);
        }
        ASSERT_EQ(Column(Board, List, "Name"), Names(first, 15));
    }
    // A block has 45 rows, which is three pages. Going forward, the pages at 45 and 90 leave the
    // block. Going back, 90 is still held, 75 brings 45 to 89, and 30 brings 0 to 44.
    EXPECT_EQ(asked, (std::vector{45, 90, 75, 30}));
    EXPECT_EQ(Column(Board, List, "Level").front(), u"Level 20");
}

TEST_F(Statistics, APlayerWhoIsSearchedStandsInTheMiddleOfThePage)
{
    // The name is typed in small letters, so the search must not depend on case.
    Search(Fault::ToNarrow(Ostra::ToLower(Name(100))));
    // Seven rows stand above the player: 100 - 7 = 93 is the first of the page, and he is in row
    // 7.
    EXPECT_EQ(Column(Board, List, "Name"), Names(93, 15));
    EXPECT_EQ(RowsWith("PlayerSearchHighlight"), std::vector{7});
    Press("NextPageButton");
    EXPECT_EQ(GetRange(), u"Places 109 to 120");
    // The next page goes on from 108, not from a multiple of 15, and 12 of the 120 players are
    // left for it.
    EXPECT_EQ(Column(Board, List, "Name"), Names(108, 12));

    // An unknown name, an empty one and one with format signs must all end in an empty board with
    // both page buttons off.
    for (const char* unknown : {"nobody", "", "%s%n"})
    {
        Search(unknown);
        EXPECT_EQ(GetRange(), u"No entries") << unknown;
        EXPECT_TRUE(UI::GenericWidget(Board, "NoRecordsGroup").IsVisible());
        EXPECT_TRUE(Column(Board, List, "Name").empty());
        EXPECT_FALSE(IsEnabled("PreviousPageButton") || IsEnabled("NextPageButton"));
    }

    Choose("FilterComboBox", AroundMe);
    EXPECT_EQ(Column(Board, List, "Name"), Names(Me - 7, 15));
    EXPECT_EQ(RowsWith("PlayerHighlight"), std::vector{7});
}

TEST_F(Statistics, ColumnsAndTopListsHaveTheirOwnOrders)
{
    // Works out the five highest figures from the samples, as texts, to compare with the lists
    // beside the board.
    const auto best = [](int (*figure)(int)) {
        std::vector<int> figures;
        for (int sample = 0; sample < SampleRanks::Count; ++sample)
        {
            figures.push_back(figure(sample));
        }
        std::ranges::sort(figures, std::greater());
        Texts texts;
        std::transform(figures.begin(), figures.begin() + 5, std::back_inserter(texts),
                       [](int each) { return Localizer::Number(each); });
        return texts;
    };
    // The top lists have their own answers, which the waiting sign of the board need not cover.
    Run(4);
    EXPECT_EQ(Column(Board, "MostWinsAllies", "MostWinsAllies_Stat"), best(SampleRanks::GetWins));
    EXPECT_EQ(Column(Board, "HighestStreakAllies", "HighestStreakAllies_Stat"), best(SampleRanks::GetStreak));

    // Leaves the first page on purpose: a new order has to start at place 1 again.
    Press("NextPageButton");
    Press("WinsSortButton");
    EXPECT_EQ(run.GetText(Board, "StatusSortLabel"), u"Sorted by wins");
    EXPECT_EQ(GetRange(), u"Places 1 to 15");
    EXPECT_EQ(Column(Board, List, "Wins").front(), best(SampleRanks::GetWins).front());
}

TEST_F(Statistics, TeamsHaveBoardsBySideWhichAreRememberedAndOpenToTheirMembers)
{
    UI::CustomComboBox races(Board, "RaceComboBox");
    Choose("RaceComboBox", 3);
    EXPECT_EQ(Column(Board, List, "Name").size(), 15u);
    Choose("MatchTypeListBox", TeamsOfThree);
    // For teams the box offers two sides in place of the single player's choices, and the entry
    // with data 100 is selected.
    EXPECT_EQ(races->GetCount(), 2);
    EXPECT_EQ(races->GetItemData(races->GetSelectedIndex()), 100u);
    const Texts teams = Column(Board, List, "Name");
    ASSERT_EQ(teams.size(), 8u);
    // The members of a sample team are 8 apart, so the first team has the players 0, 8 and 16.
    EXPECT_EQ(teams.front(), Name(0) + u", " + Name(8) + u", " + Name(16));

    const UI::CustomListBox list(Board, List);
    const float closed = list.GetItemHeight(0);
    // An opened row is as high as its three members and hides the joined name. The second round
    // opens row 1 and expects row 0 to have closed, so one row is open at a time.
    for (const int row : {0, 1})
    {
        run.Click(
            InListRow<UI::CheckButton>(Board, List, row, "LeaderboardList_VisibilityCheckBox")->GetRect());
        EXPECT_NEAR(list.GetItemHeight(row), 3 * closed, closed / 10);
        EXPECT_FALSE(InListRow<UI::TextLabel>(Board, List, row, "Name")->IsVisible());
        EXPECT_TRUE(InListRow<UI::TextLabel>(Board, List, 1 - row, "Name")->IsVisible());
        EXPECT_FLOAT_EQ(list.GetItemHeight(1 - row), closed);
    }

    // Enters the tabs once more; the board must come back with the teams chosen before.
    Open();
    EXPECT_EQ(Column(Board, List, "Name"), teams);
    Choose("RaceComboBox", 101);
    EXPECT_EQ(GetRange(), u"No entries");
    Choose("MatchTypeListBox", 1);
    EXPECT_EQ(Column(Board, List, "Name"), Names(0, 15));
}

TEST_F(Statistics, FriendsAreSortedByPlaceAndPagedWithoutAsking)
{
    Choose("FilterComboBox", Friends);
    EXPECT_EQ(Column(Board, List, "Name"), Texts{Name(Me)});

    // More of them than a block has rows. The board's list is the first that has asked for an id.
    Net::LeaderboardPage page;
    // The rows are sent from last to first, so the rising order on the screen must come from the
    // board's own sorting.
    for (int sample = 69; sample >= 0; --sample)
    {
        page.rows.push_back({1, uint32_t(sample), {{UserId(sample + 1), Name(sample)}}, {}});
    }
    Net::DispatchEvent(Net::GetLeaderboardForUsersEvent(true, page));
    // 70 friends are more than the 45 rows of a block, yet no page asks. The last one starts at 60
    // and has min(15, 70 - 60) = 10 rows.
    for (int first = 15; first <= 60; first += 15)
    {
        EXPECT_FALSE(Press("NextPageButton"));
        EXPECT_EQ(Column(Board, List, "Name"), Names(first, std::min(15, 70 - first)));
    }
    EXPECT_FALSE(IsEnabled("NextPageButton"));
}

TEST_F(Statistics, TheBoardStopsWaitingWhenTheServiceDies)
{
    run.Click(Board, "LossesSortButton");
    // The request must be under way when the service goes, or the test would not show that the
    // waiting ends.
    ASSERT_TRUE(IsBusy());
    service.reset();
    AwaitAnswer();
    EXPECT_EQ(GetRange(), u"No entries");
}

TEST_F(Statistics, PopupsShowAPlayerAndHisTeamsAndLeadBackToEachOther)
{
    UseMenu(UI::CustomListBox(Board, List).GetItemRect(0), PlayerStatistics);
    ASSERT_TRUE(run.IsShown(OfPlayer));
    EXPECT_EQ(run.GetText(OfPlayer, "lblPlayerName"), Name(0)) << "before the service has answered";
    const auto levels = [] { return Column(OfPlayer, "PersonalStats", "lbLevel_personalStats"); };
    ASSERT_TRUE(RunUntil([&] { return levels().size() > 1; }));
    EXPECT_EQ(levels(), (Texts{u"Level 20", u"Level 9", u"Level 7", u"Level 6", u"Level 4", u""}));
    // The total is compared with the sum of the rows shown, so it has to agree with them whatever
    // the samples are.
    int wins = 0;
    for (const std::u16string& text : Column(OfPlayer, "PersonalStats", "lbWins_personalStats"))
    {
        wins += std::stoi(Fault::ToNarrow(text));
    }
    EXPECT_EQ(run.GetText(OfPlayer, "lbWins_Total"), Localizer::Number(wins));
    EXPECT_EQ(run.GetText(OfPlayer, "Rank_RankName_Allied"), u"Field Marshal");
    EXPECT_EQ(run.GetText(OfPlayer, "Rank_RankLabel_Axis"), u"Level 9");

    run.Click(OfPlayer, "tabTeamStats");
    const auto types = [] { return Column(OfPlayer, "TeamStats", "lbType_teamStats"); };
    ASSERT_TRUE(RunUntil([&] { return types().size() == 3; }));
    run.Click(OfPlayer, "TypeSortButton");
    // The first click sorts by type and the second turns the order round, which brings the largest
    // teams to the top.
    run.Click(OfPlayer, "TypeSortButton");
    EXPECT_EQ(types().front(), u"4 against 4 (team)");

    UseMenu(UI::CustomListBox(OfPlayer, "TeamStats").GetItemRect(1), TeamStatistics);
    ASSERT_TRUE(run.IsShown(OfTeam));
    EXPECT_FALSE(run.IsShown(OfPlayer));
    ASSERT_TRUE(RunUntil([&] { return run.GetText(OfTeam, "Name_1") == Name(8); }));
    // Members count from 0, so a team of three has no use for the button of member 3.
    EXPECT_FALSE(UI::Button(OfTeam, "TeamMember_3").IsVisible());
    EXPECT_EQ(run.GetText(OfTeam, "Rank_RankLabel_Axis"), u"Level 1");
    EXPECT_EQ(run.GetText(OfTeam, "Rank_Label_Axis"), u"3 against 3 (team)");
    EXPECT_TRUE(RunUntil([&] { return run.GetText(OfTeam, "Level_1") == u"Level 18"; }));

    // An answer about another team can arrive while this popup is open and must not replace the
    // names.
    Net::DispatchEvent(Net::GetPartyStatsEvent({999, {{UserId(5), u"Stranger"}}, {}}));
    EXPECT_EQ(run.GetText(OfTeam, "Name_0"), Name(0)) << "another team's record";

    UseMenu(UI::Button(OfTeam, "TeamMember_1").GetRect(), PlayerStatistics);
    EXPECT_EQ(run.GetText(OfPlayer, "lblPlayerName"), Name(8));
    // The way back goes in steps: dismissing player 8 and one Escape lead to player 0 with his
    // team tab still chosen, and the next Escape closes everything.
    run.Click(OfPlayer, "btnDismiss");
    run->Press(Plat::Key_Escape);
    run.Settle();
    EXPECT_EQ(run.GetText(OfPlayer, "lblPlayerName"), Name(0));
    EXPECT_TRUE(UI::RadioButton(OfPlayer, "tabTeamStats").IsChecked()) << "where it was left";
    run->Press(Plat::Key_Escape);
    run.Settle();
    EXPECT_FALSE(run.IsShown(OfPlayer) || run.IsShown(OfTeam));
}

TEST_F(Statistics, AStrangersFiguresComeWhenTheServiceHasSaidWhoHeIs)
{
    FEHelpers::ShowPlayerStats(Name(110), 0, true);
    run.Settle();
    // The popup is there at once but has no rows; they may come later, within the limit given to
    // RunUntil.
    EXPECT_EQ(Column(OfPlayer, "PersonalStats", "lbLevel_personalStats").size(), 0u);
    EXPECT_TRUE(
        RunUntil([] { return Column(OfPlayer, "PersonalStats", "lbLevel_personalStats").size() > 0; }, 20));
}

TEST_F(Statistics, APopupThatGaveWayToAQuestionDoesNotComeBack)
{
    FEHelpers::ShowPlayerStats(Name(0), 0, true);
    run.Settle();
    FEHelpers::ShowMessage(559022, 559023);
    run.Settle();
    // Closing the message must not bring back the popup it replaced, and neither must closing a
    // later popup, as the second half checks.
    run.Click(Box, "btnAccept");
    EXPECT_FALSE(run.IsShown(OfPlayer));
    FEHelpers::ShowPlayerStats(Name(1), 0, true);
    run.Settle();
    run.Click(OfPlayer, "btnDismiss");
    EXPECT_FALSE(run.IsShown(OfPlayer));
}

TEST_F(Statistics, EachVisitAsksForNews)
{
    run.Click(Tabs, "GameSetupTab");
    Run(10);
    EXPECT_FALSE(IsBusy());
    run.Click(Tabs, "StatsTab");
    // The board was filled before, but returning to the tab has to ask again; the sign is checked
    // right after the click.
    EXPECT_TRUE(IsBusy());
    AwaitAnswer();
    EXPECT_FALSE(Column(Board, List, "Name").empty());
}

TEST_F(Statistics, TheButtonShowsTheLastPlayerOrOneselfInAPopupThatCloses)
{
    // In the first round nobody has been looked up, so the button shows the player himself. That
    // round ends by opening the figures of row 3, whom the button must show in the second.
    for (const int shown : {Me, 3})
    {
        run.Click(Board, "ViewMyStatsButton");
        EXPECT_EQ(run.GetText(OfPlayer, "lblPlayerName"), Name(shown));
        run.Click(OfPlayer, "btnDismiss");
        // Here dismissing must close the popup for good, with no earlier one coming up behind it.
        ASSERT_FALSE(run.IsShown(OfPlayer));
        UseMenu(UI::CustomListBox(Board, List).GetItemRect(3), PlayerStatistics);
        run.Click(OfPlayer, "btnDismiss");
    }
}
