/*
 * Checks single parts of the front end: the lights of a search's status, the layout and scrolling
 * of chat lines, the order of a player list and the classes of map sizes. The first two tests use
 * the LobbyRun fixture, because they need real screens; the last two call plain functions with
 * made-up values and need no menus.
 */
#include "LobbyRun.h"

#include "frontend/panels/AutoMatchStatusPanel.h"
#include "frontend/panels/ChatPlayerListPanel.h"
#include "frontend/panels/MapInfoPanel.h"

namespace
{
using Panels = LobbyRun;

// Holds just the panel under test and puts it on the tabs screen, so the test can feed it numbers
// by hand and read the result from the widgets.
struct StatusForm : FrontEndForm
{
    StatusForm() : FrontEndForm("OstraOnlineTabs") {}
    void BindWidgets() override { AddPanel(status); }

    AutoMatchStatusPanel status;
};
}

TEST_F(Panels, TheStatusOfASearchLightsItsStageAndItsBars)
{
    constexpr const char* screen = "OstraOnlineTabs";
    const auto isLit = [](const char* name) { return UI::GenericWidget(screen, name).IsVisible(); };
    StatusForm form;
    form.AttachScreen();
    EXPECT_EQ(GetText(screen, "StatusAxisPoolSize"), Text(559217));

    form.status.MarkPollStarted();
    // With 10, 3 and 0, row A is lit at its fourth bar, row B at its second but not its third, and
    // row C not at all.
    form.status.SetProgress(10, 3, 0, 10);
    EXPECT_TRUE(isLit("art_1_off") && isLit("art_2_active") && !isLit("art_2_on") && isLit("art_3_off"));
    EXPECT_TRUE(isLit("ProgressA4") && isLit("ProgressB2") && !isLit("ProgressB3") && !isLit("ProgressC1"));
    // The same numbers are set again after the pause, so only the passing of time can turn the
    // stage from active to on.
    lan->clock.Sleep(700);
    form.status.SetProgress(10, 3, 0, 10);
    EXPECT_TRUE(isLit("art_2_on") && !isLit("art_2_active"));

    form.status.SetProgress(1, 0, 0, 0);
    EXPECT_FALSE(isLit("ProgressA1"));
    // 65 seconds are 1 * 60 + 5, and the seconds keep two digits.
    form.status.SetElapsedTime(65);
    EXPECT_EQ(GetText(screen, "Status_ElapsedTime_Num"), u"1:05");
}

TEST_F(Panels, ChatLinesFollowTheirNameAndKeepToTheEnd)
{
    HostHere(MatchCategory::Classic);
    const auto say = [&](int lines) {
        for (int i = 0; i < lines; ++i)
        {
            Net::DispatchEvent(
                Net::WhisperReceivedEvent({UserId(9), u"Anna", u"hello", Net::NoChatChannel, {}}));
        }
    };
    UI::CustomListBox history(Setup, "clbChatHistory");
    // Enough lines to overflow the list; otherwise its end would be position 0 and the scroll
    // checks would prove nothing.
    say(40);
    const UI::Rect2f name = InRow<UI::Button>(Setup, "clbChatHistory", 39, "btnPlayerName")->GetRect();
    const UI::Rect2f text = InRow<UI::TextLabel>(Setup, "clbChatHistory", 39, "txtMessage")->GetRect();
    EXPECT_GT(name.xmax, name.xmin + 0.01f);
    EXPECT_NEAR(text.xmin, name.xmax + 0.003f, 1e-4f);
    EXPECT_GT(history.GetScrollPos(), 0.1f);
    EXPECT_EQ(history.GetScrollPos(), history.GetScrollRange().y);

    // Both positions lie before the end, which was beyond 0.1. A new line must not pull away a
    // player who is reading older ones.
    for (const float readAt : {0.05f, 0.f})
    {
        history.SetScrollPos(readAt);
        say(1);
        EXPECT_EQ(history.GetScrollPos(), readAt);
    }
}

TEST(ChatPlayerList, PutsTheLocalUserFirstInEveryOrder)
{
    const auto make = [](const char16_t* name, int army, uint32_t level) {
        Net::UserInfo player;
        player.name = name;
        player.isLocal = player.name == u"m";
        // A negative army gives a player without any statistics, as for d below.
        if (army >= 0)
        {
            player.stats.entries.push_back({.army = uint8_t(army), .level = level});
        }
        return player;
    };
    using Order = ChatPlayerListPanel::Order;
    // The names sort without regard to case: by character code B would come before a. In
    // RankDescending, d without an entry precedes the levels 9, 5 and 2.
    const std::pair<Order, const char*> orders[] = {{Order::Unsorted, "aBmcd"},
                                                    {Order::NameAscending, "maBcd"},
                                                    {Order::NameDescending, "mdcBa"},
                                                    {Order::RankAscending, "mdcBa"},
                                                    {Order::RankDescending, "mdacB"}};
    for (const auto& [order, expected] : orders)
    {
        // Built anew for each order, because the sort changes the list in place.
        std::vector players = {make(u"a", 1, 9), make(u"B", 0, 2), make(u"m", 3, 1), make(u"c", 2, 5),
                               make(u"d", -1, 0)};
        ChatPlayerListPanel::ApplySortOrder(players, order);
        std::string names;
        for (const Net::UserInfo& player : players)
        {
            names += Fault::ToNarrow(player.name);
        }
        EXPECT_EQ(names, expected);
    }
}

TEST(MapSize, HasFourClasses)
{
    // 319 by 320 just misses the second class, which 320 by 320 reaches. The last case guards
    // against overflow: 65536 * 65536 is 2^32, which a 32-bit product would turn into 0, the
    // smallest map.
    EXPECT_EQ(MapSizeTextId(319, 320), 61100);
    EXPECT_EQ(MapSizeTextId(320, 320), 61101);
    EXPECT_EQ(MapSizeTextId(384, 384), 61102);
    EXPECT_EQ(MapSizeTextId(65536, 65536), 61103);
}
