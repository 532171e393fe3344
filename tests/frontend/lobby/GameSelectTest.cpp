/*
 * Tests the browser in which a player finds and joins a game on the local network: joining with a
 * password, refusals, filters and sorting. The GameSelect tests host a game on another machine and
 * work the browser's controls, or hand a made-up game straight to the filter. Filter settings also
 * live in the player's profile, so they are checked there after the forms are gone. The order of
 * the list is tested without any menus, on games built by MakeGame.
 */
#include "LobbyRun.h"

#include "frontend/core/ProfileTable.h"
#include "frontend/lobby/GameFilterPanel.h"
#include "frontend/lobby/GameListOrder.h"

namespace
{
using GameSelect = LobbyRun;
using Game = Net::AdvertisementInfo;

/// With one player.
Game MakeGame(std::u16string name, uint16_t ping, bool isEstimated = false)
{
    Game game;
    game.name = std::move(name);
    // The second slot keeps its default values and counts as free, which the filter tests for full
    // games and for room on a side rely on.
    game.slots.resize(2);
    game.slots[0].user = UserId(5);
    game.slots[0].ping = ping;
    game.slots[0].isPingEstimated = isEstimated;
    return game;
}
}

TEST_F(GameSelect, SaysThatThePasswordIsWrongAndJoinsWithTheRightOne)
{
    HostThere(u"secret");
    EXPECT_TRUE(InRow<UI::ArtLabel>(Browser, "LANGameList", 0, "LockIcon")->IsVisible());
    for (const char* password : {"guess", "secret"})
    {
        // On the second pass this proves that the wrong password didn't let the player in.
        EXPECT_FALSE(IsShown(Setup));
        Click(Browser, "JoinButton");
        run.Type(password);
        run.Press(Plat::Key_Enter);
        Run(4);
        // The box appears for "guess" and must be closed before JoinButton can be used again;
        // "secret" leads straight to the setup form.
        if (IsShown(Box))
        {
            EXPECT_EQ(GetText(Box, "txtMsg"), Text(550105));
            Click(Box, "btnAccept");
        }
    }
    EXPECT_TRUE(IsShown(Setup) && !IsShown(Browser) && !IsShown(Box));
}

TEST_F(GameSelect, SaysThatTheGameIsFull)
{
    HostThere();
    // With computers in seats 1, 4 and 5 no seat is left for a guest, so joining ends in a box
    // instead of the setup form.
    for (const uint32_t seat : {1, 4, 5})
    {
        lan->Lobby(1).SetSlot(seat, Net::SlotInfo::Type::Computer, 255, 255, 255, 0);
    }
    Click(Browser, "JoinButton");
    Run(4);
    EXPECT_EQ(GetText(Box, "txtMsg"), Text(550113));
    Click(Box, "btnAccept");
    EXPECT_FALSE(IsShown(Box));
}

TEST_F(GameSelect, HidesAnotherVersionOrSaysWhatDiffers)
{
    Net::ModInfo version;
    lan->Games(1).GetVersionInfo(version);
    // The exchange puts the foreign version in place and keeps the real one for the expected text.
    // "%2%" looks like a placeholder of FormatText, so it must come through as plain text. All
    // this precedes HostThere, so the game is announced with it.
    const std::u16string ours = Fault::ToWide(std::exchange(version.modVersion, "%2%"));
    lan->Games(1).SetVersionInfo(version);
    HostThere();
    UI::CustomListBox games(Browser, "LANGameList");
    EXPECT_EQ(games.GetItemCount(), 0);
    // The list is empty, yet the hidden game still appears in the numbers.
    EXPECT_EQ(GetText(Browser, "NumGamesTxt"), Localizer::FormatText(6253, u"0", u"1", u"1").str());

    // With the filters off the game is listed and tells both versions, but it still can't be
    // joined.
    Click(Browser, "ToggleFilterButton");
    Click(games.GetItemRect(0));
    Run(0.1f);
    EXPECT_EQ(GetText(Browser, "txtGameInfo"), Localizer::FormatText(563164, u"%2%", ours).str());
    EXPECT_FALSE(UI::Button(Browser, "JoinButton").IsEnabled());
}

TEST_F(GameSelect, KeepsItsFiltersInTheProfile)
{
    HostThere(u"secret");
    const UI::CustomListBox games(Browser, "LANGameList");
    Click(Browser, "ToggleFilterButton");
    Click(Browser, "hidepassworded_btn"); // which switches them on again
    // Hiding one side is stored as the side that remains, which is why {1} is expected below.
    Click(Browser, "hideAxis_btn");
    EXPECT_EQ(games.GetItemCount(), 0);
    const float bottom = games.GetRect().ymax;
    // Folding the filter panel gives its space to the list, whose lower edge moves down.
    Click(Browser, "FilterButton");
    EXPECT_GT(games.GetRect().ymax, bottom + 0.1f);

    GetMenus().ResetForms();
    GameFilterSettings stored;
    stored.Load();
    EXPECT_TRUE(stored.isEnabled && stored.isMinimized && stored.hidesPassworded);
    EXPECT_EQ(stored.sidesWithRoom, std::vector<uint32_t>{1});

    // A damaged count in the profile must not make Load build four billion entries.
    LCSetULong(*ProfileTable("game_filter_info"), "HideWinConditionsNum", 4000000000);
    stored.Load();
    EXPECT_LT(stored.hiddenWinConditions.size(), 100u);
}

TEST_F(GameSelect, FiltersHideWhatTheyName)
{
    Game game = MakeGame(u"Evening", 300);
    // Gives the game the version of this machine, as the default filter hides games of another
    // one.
    lan->Games(0).GetVersionInfo(game.modInfo);
    game.mapName = u"4p_demo";
    game.settings = "1";
    game.maxPlayers = 4;
    game.slots[0].stationValue = 62;
    game.slots[1].side = 1;

    using F = GameFilterSettings;
    // The map filter goes by the displayed name, so the test takes its first three letters; "4p"
    // from the file name matches nothing.
    const std::u16string map = Lobby::FindScenario(game.mapName).name.text.substr(0, 3);
    // Each case changes a default filter and says whether the game is then hidden. Limits are
    // inclusive: a frame time of 62 passes a maximum of 62 and fails 61. Name prefixes ignore
    // case, so "eVe" finds "Evening", but "Evenings" is longer than the name and doesn't.
    const std::pair<std::function<void(F&)>, bool> cases[] = {
        {[](F& f) { f.hidesFull = f.hidesPassworded = f.hidesUnreachable = true; }, false},
        {[](F& f) { f.hidesUnfriendly = true; }, true},
        {[](F& f) { f.hidesUnfriendly = true, f.isEnabled = false; }, false},
        {[](F& f) { f.minPlayers = f.maxPlayers = 4; }, false},
        {[](F& f) { f.minPlayers = f.maxPlayers = 6; }, true},
        {[](F& f) { f.maxFrameTime = 62; }, false},
        {[](F& f) { f.maxFrameTime = 61; }, true},
        {[](F& f) { f.maxPing = 400; }, false},
        {[](F& f) { f.maxPing = 200; }, true},
        {[](F& f) { f.hiddenWinConditions = {0}; }, false},
        {[](F& f) { f.hiddenWinConditions = {1}; }, true},
        {[](F& f) { f.sidesWithRoom = {1}; }, false},
        {[](F& f) {
             // Each named side needs room. Side 1 has the free slot, but the only slot of side 0
             // is taken, so naming both hides the game.
             f.sidesWithRoom = {1, 0};
         },
         true},
        {[](F& f) { f.gamePrefix = u"eVe"; }, false},
        {[](F& f) { f.gamePrefix = u"Evenings"; }, true},
        {[&](F& f) { f.mapPrefix = map; }, false},
        {[](F& f) { f.mapPrefix = u"4p"; }, true}};
    for (const auto& entry : cases)
    {
        F filter;
        entry.first(filter);
        // The difference is the index of the failing case. It works only because entry is a
        // reference into cases.
        EXPECT_EQ(GameFilterPanel::IsFilteredOut(filter, game), entry.second) << &entry - cases;
    }
}

TEST(GameListOrder, SortsByTheClickedColumnAndTurnsRound)
{
    std::vector<Game> games = {MakeGame(u"a", 0), MakeGame(u"Z", 80, true), MakeGame(u"c", 65535),
                               MakeGame(u"d", 900), MakeGame(u"e", 80)};
    games[3].slots[1].user = games[4].slots[1].user = UserId(6);
    // Slot 1 of "e" has a user but is a computer, so "e" counts one player while "d" counts two.
    games[4].slots[1].type = Net::SlotInfo::Type::Computer;

    GameListOrder order;
    // The first click on a column sorts upwards and the second turns it round. With equal pings
    // the measured "e" precedes the estimated "Z". Pings of 0 and 65535 count as unknown, so "a"
    // and "c" stay last both ways. Names go by character code, which puts "Z" before "a". By
    // players, "d" comes last and the other four keep their order in games.
    const std::pair<GameListOrder::Column, const char16_t*> clicks[] = {{GameListOrder::Ping, u"eZdac"},
                                                                        {GameListOrder::Ping, u"dZeca"},
                                                                        {GameListOrder::Name, u"Zacde"},
                                                                        {GameListOrder::Name, u"edcaZ"},
                                                                        {GameListOrder::Players, u"aZced"}};
    for (const auto& [column, expected] : clicks)
    {
        order.Toggle(column);
        // A fresh copy for each click, so the result depends on the order alone and not on the
        // previous sorting.
        std::vector<Game> sorted = games;
        order.Sort(sorted);
        std::u16string names;
        for (const Game& game : sorted)
        {
            names += game.name;
        }
        EXPECT_EQ(Fault::ToNarrow(names), Fault::ToNarrow(expected));
    }
}
