/*
 * Checks parts that several menus share: the wait form, the popup menu, the list with folding
 * categories, the presence status, the ranks, and helpers for names and armies. Each test starts
 * in the main menu of a running program, which MenusTest brings up, and works on it with real
 * clicks, dispatched network events or a clock that it moves on itself. The small types at the top
 * give the folding list rows of known height, so that the expected heights can be added up.
 */
#include "MenusRun.h"

#include "frontend/core/CollapsibleListPanel.h"
#include "frontend/core/FEHelpers.h"
#include "frontend/core/Presence.h"
#include "kits/link/MatchType.h"
#include "net/features/AccountInterface.h"
#include "ui/Ranks.h"

namespace
{
using SharedParts = MenusTest;

// An open category is as high as its head and its lines together: 0.05 + 0.03 = 0.08 with one
// line, 0.05 + 2 * 0.03 = 0.11 with two.
struct Head final : CategoryDataItem
{
    void BindWidgets(UI::CustomListBoxItem&) override {}
    float Update() override { return 0.05f; }
    float GetHeight(bool) override { return 0.05f; }
    bool HasToggle() const override { return true; }
};

struct Line final : SubItemData
{
    void BindWidgets() override {}
    float Update() override { return 0.03f; }
};

struct TreeForm final : FrontEndForm
{
    TreeForm() : FrontEndForm("Tree") {}
    void BindWidgets() override { AddPanel(panel); }

    CollapsibleListPanel panel{"Tree", CollapsibleListPanel::OneOpen};
};
}

TEST_F(SharedParts, TheWaitFormStaysUntilEachWaiterIsContent)
{
    constexpr int text = 559030;
    const auto isLogout = [](const Net::Event& event) { return event.As<Net::LogoutEvent>() != nullptr; };
    int connects = 0;
    FEHelpers::ShowWaitForm(text, text, [&](const Net::Event& event) {
        if (!event.As<Net::ConnectEvent>())
        {
            return false;
        }
        ++connects;
        // Adds a waiter while the event is still being handed round. The form must stay for it
        // although the first waiter is content.
        FEHelpers::ShowWaitForm(text, text, isLogout); // a next step
        return true;
    });
    // Comes before anybody waits for a logout, so it must not count for the waiter that is added
    // later.
    Net::DispatchEvent(Net::LogoutEvent({}));
    EXPECT_TRUE(FEHelpers::IsWaitFormShowing());
    for (int i = 0; i < 2; ++i)
    {
        Net::DispatchEvent(Net::ConnectEvent(true, {}));
        EXPECT_TRUE(FEHelpers::IsWaitFormShowing());
    }
    // The second connect no longer reaches the first waiter, which was done after the first.
    EXPECT_EQ(connects, 1);
    Net::DispatchEvent(Net::LogoutEvent({}));
    EXPECT_FALSE(FEHelpers::IsWaitFormShowing());

    // A wait that went with all other screens does not hold up the next one.
    FEHelpers::ShowWaitForm(text, text, [](const Net::Event&) { return false; });
    // The waiter above is never content. If it outlived the reset, the logout below could not
    // close the form.
    run.GetMenus().ResetForms();
    FEHelpers::ShowWaitForm(text, text, isLogout);
    Net::DispatchEvent(Net::LogoutEvent({}));
    EXPECT_FALSE(FEHelpers::IsWaitFormShowing());
}

TEST_F(SharedParts, APopupMenuRunsTheChosenItemOrGoesByItself)
{
    constexpr const char* screen = "DynamicPopupMenu";
    DynamicPopupMenu menu;
    // An empty menu gives 0 and opens no screen; otherwise the number of items comes back.
    EXPECT_EQ(run.GetMenus().ShowPopupMenu(menu), 0);
    EXPECT_FALSE(run.IsShown(screen));

    std::string chosen;
    for (const char* name : {"a", "b"})
    {
        menu.AddItem(LocString(u"Item"),
                     [&, name](uint32_t value) { chosen += name + std::to_string(value); });
    }
    // Takes the pointer to the lower right corner, so that the menu has to open where there is no
    // room for it.
    run.Click(0.999f, 0.999f);
    EXPECT_EQ(run.GetMenus().ShowPopupMenu(menu, 7), 2);
    const UI::Rect2f item = UI::TextListBox(screen, "PopupListBox").GetItemRect(1);
    EXPECT_LE(std::max(item.xmax, item.ymax), 1.001f) << "in the corner it stays on the screen";
    run.Click(item);
    // The second item was clicked, and 7 is the value given to ShowPopupMenu.
    EXPECT_EQ(chosen, "b7");
    EXPECT_FALSE(run.IsShown(screen));

    run.GetMenus().ShowPopupMenu(menu, 8);
    // The pointer leaves the menu, which stays for 0.1 seconds and is gone after 0.5 more. No item
    // runs: chosen would otherwise have gained an "8".
    Plat::Input::Inject({.type = Plat::InputEvent::Move, .x = 0.5f, .y = 0.2f});
    run->RunFrame(0.1);
    EXPECT_TRUE(run.IsShown(screen));
    run->RunFrame(0.5);
    run.Settle();
    EXPECT_FALSE(run.IsShown(screen));
    EXPECT_EQ(chosen, "b7");
}

TEST_F(SharedParts, OpeningOneCategoryOfAListClosesTheOthers)
{
    // The layout of the screen "Tree". The names of the inner list and the check box begin with
    // the name that TreeForm gives its panel.
    run.files.Write("data/ui/tree.lua", R"(screen { rows("Tree", { 0, 0, 1, 1 }) { item("Category", 0.05) {
        rows("Tree_SubItemList", { 0.5, 0, 0.5, 1 }) { item("Line", 0.03) { text({ 0, 0, 1, 1 }) } },
        check("Tree_VisibilityCheckBox", { 0, 0, 0.2, 1 }) } } })");
    run.GetMenus().AddForm(std::make_unique<TreeForm>());
    run.GetMenus().ShowForm("Tree");
    CollapsibleListPanel& panel = run.GetMenus().FindForm<TreeForm>("Tree")->panel;
    const UI::CustomListBox list("Tree", "Tree");
    for (const int id : {10, 20})
    {
        ASSERT_TRUE(panel.AddCategory(id, std::make_unique<Head>()));
        panel.SetCategoryExpanded(id, true);
        // Gives category 10 one line and category 20 two, so their open heights differ.
        for (int line = 0; line < id / 10; ++line)
        {
            EXPECT_TRUE(panel.AddSubItem(id, std::make_unique<Line>()));
        }
    }
    // An id that is already there and a category that doesn't exist are both refused.
    EXPECT_FALSE(panel.AddCategory(10, std::make_unique<Head>()));
    EXPECT_FALSE(panel.AddSubItem(30, std::make_unique<Line>()));
    // The category was told to open while it had no lines; the two added since don't count in its
    // height here.
    EXPECT_NEAR(list.GetItemHeight(1), 0.05f, 1e-4);

    run.Click(panel.GetCategories()[0]->toggle.GetRect());
    EXPECT_NEAR(list.GetItemHeight(0), 0.08f, 1e-4);
    run.Click(panel.GetCategories()[1]->toggle.GetRect());
    EXPECT_TRUE(panel.IsCategoryCollapsed(10));
    EXPECT_NEAR(list.GetItemHeight(0), 0.05f, 1e-4);
    EXPECT_NEAR(list.GetItemHeight(1), 0.11f, 1e-4);

    panel.ClearCategory(20);
    panel.SetCategoryExpanded(20, false);
    EXPECT_NEAR(list.GetItemHeight(1), 0.05f, 1e-4) << "the rows that it had leave no room behind";
}

TEST_F(SharedParts, PresenceIsSentWhenItDiffersAndAtMostEveryTenSeconds)
{
    std::vector<Presence::Status> sent;
    Presence presence([&](Presence::Status status) { sent.push_back(status); });
    const std::pair<int, Presence::Status> steps[] = {{60, Presence::InMenus},
                                                      {5, Presence::Chatting},
                                                      {6, Presence::ReadingNews},
                                                      {60, Presence::ReadingNews}};
    for (const auto& [seconds, status] : steps)
    {
        // The clock counts in microseconds.
        run->clock.now += int64_t(seconds) * 1'000'000;
        presence.Set(status);
        presence.SendIfDue();
    }
    // InMenus goes out at once. Chatting comes 5 seconds later, which is too soon, and is replaced
    // before it can go. ReadingNews goes out 11 seconds after the first, and its repetition is no
    // change.
    EXPECT_EQ(sent, (std::vector{Presence::InMenus, Presence::ReadingNews}));
}

TEST_F(SharedParts, RanksComeFromTheirFileAndIncompleteOnesAreLeftOut)
{
    EXPECT_EQ(Ranks::GetRaceCount(), 4);
    EXPECT_EQ(Ranks::GetRankInfo(3, 2).displayName.str(), u"Corporal");

    // The first race has no raceID and the rank "half" has no texture. Both must be reported and
    // left out, while "whole" beside them is kept.
    run.files.Write("data/onlineconfig/ranks.lua", R"(RankInfo = { { Ranks = {} }, { raceID = 1, Ranks = {
        { name = "whole", texture = "t", level = 1, locstring_id = 7831 }, { name = "half", level = 2 } } } })");
    const TempAlias before("data", "ranks", run.files.path + "/data", 1000, StreamRead);
    // Drops the table that the first two checks used, before the file written above is loaded.
    Ranks::UnloadRankTable();
    Ranks::LoadRankTable();
    EXPECT_EQ(Ranks::GetRankInfo(1, 1).name, "whole");
    EXPECT_EQ(Ranks::GetRankInfo(101, 1).name, "whole") << "a side has the ranks of its first army";
    EXPECT_EQ(Ranks::GetRankInfo(1, 2).name, "No Rank");
    EXPECT_EQ(Ranks::GetRankInfo(0, 1).name, "No Rank");
    EXPECT_TRUE(run->log.Contains("is missing field: texture"));
    EXPECT_TRUE(run->log.Contains("does not contain a race ID"));
}

TEST_F(SharedParts, LongNamesAreCutBetweenCharacters)
{
    // The character outside the basic plane takes two UTF-16 units, so the joined text is 9 units
    // long. A cut at 8 falls behind it; a cut at 7 would split it, so the text ends at 6. The
    // ellipsis is not counted in the length.
    const FEHelpers::Members team = {{UserId(1), u"Ann"}, {UserId(2), u"B\U0001F600b"}};
    const std::pair<size_t, std::u16string> cases[] = {
        {9, u"Ann, B\U0001F600b"}, {8, u"Ann, B\U0001F600…"}, {7, u"Ann, B…"}, {0, u"…"}};
    for (const auto& [length, expected] : cases)
    {
        EXPECT_EQ(FEHelpers::JoinNames(team, length), expected) << length;
    }
}

TEST_F(SharedParts, EachModeFindsAnArmyForBothSidesAmongThoseItAllows)
{
    using namespace FEHelpers;
    using namespace MatchCategory;
    for (const int mode : {Classic, Skirmish, Stonewall, Zezerereduv, Assault})
    {
        EXPECT_EQ(GetRaceName(FindRaceForModeAndSide(mode, 0)), "allies");
        EXPECT_EQ(GetRaceName(FindRaceForModeAndSide(mode, 1)), "axis");
        // Compares the modes by their numbers: the army belongs to those up to Skirmish, and the
        // others must refuse it.
        EXPECT_EQ(IsRaceNameForKey(mode, "Axis_Vanguard"), mode <= Skirmish);
    }
    // A mode without a fitting army gives -1.
    EXPECT_EQ(FindRaceForModeAndSide(Domination, 0), -1);
}
