/*
 * Acts as the player of a running skirmish and checks what the screens, the HUD and the match make
 * of it. Tests of the GameUI suite build a RunningMatch and call Start, which begins the load;
 * those that need a match in play then call Load. From there they press keys, click widgets or
 * call the HUD, let time pass with Play, and compare the results. Requested transitions take
 * effect in the next frame, so a RunFrame follows them. The last test needs no match and picks
 * load music from a temporary folder.
 */
#include "RunningMatch.h"

#include "gameui/GameLoadScreen.h"
#include "kits/core/SystemConfig.h"
#include "kits/world/World.h"
#include "mods/halvorn/Hud.h"
#include "renderanim/PlayerColours.h"
#include "tests/kits/vault/TempFolder.h"

// Looks the HUD up on each call. The cast is unchecked, so the loaded mod's GuiInterface has to be
// a Halvorn::Hud.
static Halvorn::Hud& GetHud()
{
    return static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface());
}

TEST(GameUI, AsksThePlayerBeforeTheMatchBegins)
{
    // Without the default "pressanykey" option the load stops at its button and waits for a key.
    RunningMatch match({});
    match.Start();
    EXPECT_TRUE(match.IsShown(GameLoadScreen::ScreenName));
    match.Press(Plat::InputKey('A')); // too early
    // Ten seconds are 80 frames of 0.125 s, enough to bring the load to its button. The early key
    // must be forgotten by then, or the match would already have begun.
    match.Play(10);
    EXPECT_TRUE(match.GetMatch().IsLoading());
    EXPECT_TRUE(UI::Button(GameLoadScreen::ScreenName, "btnStart").IsVisible());

    match.Press(Plat::InputKey('A'));
    match.Play(1);
    EXPECT_FALSE(match.GetMatch().IsLoading());
    EXPECT_FALSE(match.IsShown(GameLoadScreen::ScreenName));
    EXPECT_GT(match.GetMatch().GetCurrentFrame(), 4u);
}

TEST(GameUI, PauseHasABanner)
{
    RunningMatch match;
    match.Start();
    match.Load();
    match.GetHudSide().SetSimPause(true, true);
    // Read after the pause is set, so that an equal number two seconds later shows the simulation
    // standing still.
    const uint32_t frame = match.GetMatch().GetCurrentFrame();
    match.Play(2);
    EXPECT_EQ(match.GetMatch().GetCurrentFrame(), frame);
    EXPECT_EQ(GetHud().GetBannerText(), Localizer::GetString(1750).str());
    match.GetHudSide().SetSimPause(false, true);
    match.Play(2);
    EXPECT_GT(match.GetMatch().GetCurrentFrame(), frame);
    EXPECT_EQ(GetHud().GetBannerText(), u"");
}

TEST(GameUI, ACounterattackBeginsWithoutTheLocksOfTheMissionBefore)
{
    RunningMatch match;
    match.Start();
    match.Load();
    // The match itself lives on while its UI is shut down and set up again. If the lock survived
    // that, the order below would not reach the squad.
    match.GetUI().BlockInput(true);
    match.GetUI().Shutdown();
    match.GetUI().Init();

    Squad* squad = match.GetMatch().GetLocalPlayer()->GetSquads().at(0);
    GetHud().Select(squad->GetEntities(), false);
    GetHud().OrderTo({0, 0}, nullptr, false);
    match.Play(1);
    EXPECT_TRUE(squad->GetController()->GetOrders().GetCurrent());
}

TEST(GameUI, UnansweredEndLeavesTheMatch)
{
    RunningMatch match;
    match.Start();
    match.Load();
    match.GetMatch().KillSimPlayer(GameObj::Surrender, match.GetInfo().players[1].simPlayerId);
    match.Play(0.5);
    EXPECT_TRUE(match.GetMatch().IsMatchOver());
    EXPECT_NE(GetHud().GetResultText(), u"");
    GetHud().SaveReplay();
    // The wait outlasts LeaveSeconds, yet the open popup has to hold the leaving back. After it is
    // cancelled, the same wait must end the match.
    match.Play(Halvorn::Hud::LeaveSeconds + 1);
    EXPECT_TRUE(match.IsShown("SaveReplayPopup")) << "not while a name is typed";
    match.Click("SaveReplayPopup", "btn_prompt_profile_cancel");
    match.Play(Halvorn::Hud::LeaveSeconds + 1);
    EXPECT_FALSE(match.GetMatch().IsRunning());
    // The list was emptied when RunningMatch was built, so exactly one return to the front end is
    // expected.
    EXPECT_EQ(match.run.frontEnd.startTypes, std::vector<int>{FrontEnd::AfterMatch});
}

TEST(GameUI, AltF4SurrendersAndEndsTheProgram)
{
    RunningMatch match;
    match.Start();
    match.Load();
    match.GetUI().ShowPauseMenu(); // also while the match stands still
    // Alt is pressed and not released, so it is still held when F4 arrives.
    match.run.SendKey(Plat::InputEvent::Press, Plat::Key_Alt);
    match.Press(Plat::Key_F4);
    EXPECT_FALSE(match.run.RunFrame());
    EXPECT_TRUE(match.GetMatch().GetLocalPlayer()->IsPlayerDead());
}

TEST(GameUI, ASelectionMayStayWhenTheGroundIsClicked)
{
    RunningMatch match;
    match.Start();
    match.Load();
    const Dictionary::Key sticky = Dictionary::Instance().GetKey("StickySelection");
    GetHud().Select({match.GetMatch().GetLocalPlayer()->GetSquads().at(0)->GetEntities().at(0)}, false);
    // Selecting nothing keeps the old selection while the setting is 1 and clears it when it is 0.
    SystemConfig::SetSetting(sticky, 1);
    GetHud().Select({}, false);
    EXPECT_FALSE(GetHud().GetSelectedEntities().empty());
    SystemConfig::SetSetting(sticky, 0);
    GetHud().Select({}, false);
    EXPECT_TRUE(GetHud().GetSelectedEntities().empty());
}

TEST(GameUI, FriendAndFoeHaveTheirColours)
{
    RunningMatch match;
    match.Start();
    match.Load();
    const auto own = ra::FindPlayerColour(match.GetInfo().players[0].simPlayerId);
    const auto enemy = ra::FindPlayerColour(match.GetInfo().players[1].simPlayerId);
    ASSERT_TRUE(own && enemy);
    EXPECT_EQ(own->colour, 0xFF3A62C8);
    EXPECT_EQ(enemy->colour, 0xFFC43A30);

    match.GetUI().ShowPauseMenu(); // another colour for each
    match.Click("pause_menu", "bttn_options");
    UI::TextComboBox("pause_options", "drop_show_player_colour")->SelectItem(0);
    match.Click("pause_options", "bttn_pause_options_save");
    // A local player's own colour was 0xFF3A62C8 before the option changed. If the viewer still
    // decided, player 1 would now have it instead of 0xFFC43A30.
    match.GetMatch().SwitchLocalPlayer(match.GetInfo().players[1].simPlayerId);
    match.Press(Plat::Key_Escape);
    match.Play(0.5);
    EXPECT_EQ(ra::FindPlayerColour(match.GetInfo().players[1].simPlayerId)->colour, enemy->colour);
    match.run.app->RequestTransition(GameApp::StopGame);
    match.run.RunFrame();
    EXPECT_FALSE(ra::FindPlayerColour(match.GetInfo().players[0].simPlayerId));
}

TEST(GameUI, OnlyARecordingIsSeenAsAnotherPlayer)
{
    RunningMatch match;
    match.Start();
    match.Load();
    // Both ids are copied, because they are compared again after this match has given way to its
    // playback.
    const uint32_t own = match.GetInfo().players[0].simPlayerId;
    const uint32_t enemy = match.GetInfo().players[1].simPlayerId;
    match.Press(Plat::Key_Tab);
    match.Play(10);
    EXPECT_EQ(match.GetMatch().GetLocalPlayerId(), own);

    std::string path;
    ASSERT_TRUE(match.run.app->SaveReplay(path, u"evening"));
    match.run.app->RequestTransition(GameApp::StopGame);
    match.run.RunFrame();
    ASSERT_TRUE(match.run.app->StartPlayback(Fault::ToWide(path)));
    match.run.RunFrame();
    match.Load();
    // The playback starts at the player's own side, and with two players Tab switches back and
    // forth: enemy, own, enemy. Whoever is watched takes the colour of the local player.
    for (const uint32_t watched : {enemy, own, enemy})
    {
        match.Press(Plat::Key_Tab);
        match.Play(1);
        EXPECT_EQ(match.GetMatch().GetLocalPlayerId(), watched);
        EXPECT_EQ(ra::FindPlayerColour(watched)->colour, 0xFF3A62C8);
    }
    EXPECT_FALSE(UI::GenericWidget("halvorn_hud", "grpBuild").IsVisible()) << "nobody commands";
    EXPECT_FALSE(match.run.log.Contains("out of sync"));
}

TEST(GameLoadScreen, ScenariosMayHaveMusicOfTheirOwn)
{
    const TempFolder folder;
    std::filesystem::create_directories(folder.path + "/sound/music/loading/mp");
    // An empty file will do, since the music is chosen by name: "2p my map" becomes
    // "2p_my_map.bsc", with underscores for the spaces. A scenario without such a file gets the
    // default.
    folder.Write("sound/music/loading/mp/2p_my_map.bsc", "");
    const TempAlias data("data", "test", folder.path, 1, StreamRead);
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\2p my map");
    EXPECT_EQ(GameLoadScreen::GetMusic(scenario), "data:sound\\music\\loading\\mp\\2p_my_map.bsc");
    scenario.SetPath("data:scenarios\\mp\\another");
    EXPECT_EQ(GameLoadScreen::GetMusic(scenario), "data:sound/music/loading/default");
}
