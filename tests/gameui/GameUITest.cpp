#include "gameui/GameUI.h"
#include "../match/DemoMatch.h"
#include "gameui/GameLoadScreen.h"
#include "kits/core/Inv.h"
#include "kits/pack/GuiInterface.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "mods/halvorn/Hud.h"

namespace
{
/// A match with screens, which nobody draws.
class MatchWithScreens : public DemoMatch
{
public:
    MatchWithScreens()
    {
        screens.Initialize(&mProxy, "DATA:Art\\UI\\", false);
        GameUI::Register();
        Plat::Options::Remove("pressanykey");
    }
    ~MatchWithScreens()
    {
        game.ShutdownGameObj(false);
        MatchUI::Register(nullptr);
        UI::ScreenManager::ResetForTest();
    }

    /// As far as it comes without the player.
    void LoadUntilAsked()
    {
        for (int i = 0; i < 60; ++i)
            game.Update(true, Frame);
    }

    static bool IsLoadScreenShown()
    {
        return UI::ScreenManager::i()->IsScreenActive(GameLoadScreen::ScreenName);
    }

    Halvorn::Hud& GetHud() { return static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface()); }

    UI::ScreenManager& screens = *UI::ScreenManager::i();

private:
    NullRenderProxy mProxy;
};

Plat::InputEvent Press(int key)
{
    Plat::InputEvent event;
    event.type = Plat::InputEvent::Press;
    event.device = 1;
    event.key = Plat::InputKey(key);
    return event;
}
}

TEST(GameUI, AsksThePlayerBeforeTheMatchBegins)
{
    MatchWithScreens match;
    match.Start();
    EXPECT_TRUE(match.IsLoadScreenShown());
    EXPECT_FALSE(match.screens.InjectInput(Press('A'))); // too early
    match.LoadUntilAsked();
    EXPECT_TRUE(match.game.IsLoading());
    EXPECT_TRUE(UI::Button(GameLoadScreen::ScreenName, "btnStart").IsVisible());

    EXPECT_TRUE(match.screens.InjectInput(Press('A')));
    match.game.Update(true, match.Frame);
    EXPECT_FALSE(match.game.IsLoading());
    EXPECT_FALSE(match.IsLoadScreenShown());
    EXPECT_EQ(match.Play(8).size(), 8u);
}

TEST(GameUI, PauseHasABanner)
{
    MatchWithScreens match;
    Plat::Options::Set("pressanykey");
    match.Start();
    match.Load();
    UIInterface& hudSide = *match.game.GetUI()->GetInterface();
    hudSide.SetSimPause(true, true);
    EXPECT_TRUE(match.Play(20).empty());
    EXPECT_EQ(match.GetHud().GetBannerText(), Localizer::GetString(1750).str());
    hudSide.SetSimPause(false, true);
    EXPECT_EQ(match.Play(20).size(), 20u);
    EXPECT_EQ(match.GetHud().GetBannerText(), u"");
}

TEST(GameUI, UnansweredEndLeavesTheMatch)
{
    MatchWithScreens match;
    Plat::Options::Set("pressanykey");
    match.Start();
    match.Load();
    match.game.LeaveGame(GameObj::StopGame);
    match.Play(5);
    EXPECT_TRUE(match.game.IsMatchOver());
    EXPECT_NE(match.GetHud().GetResultText(), u"");
    EXPECT_TRUE(match.app.transitions.empty());
    for (float seconds = 0; seconds <= Halvorn::Hud::LeaveSeconds; seconds += 1)
        match.game.Update(true, 1);
    EXPECT_EQ(match.app.transitions, std::vector<int>{AppServices::StopGame});
}

TEST(GameLoadScreen, ScenariosMayHaveMusicOfTheirOwn)
{
    TestGame::Get().files.Write("data/sound/music/loading/mp/2p_my_map.bsc", "");
    ScenarioDesc scenario;
    scenario.SetPath("data:scenarios\\mp\\2p my map");
    EXPECT_EQ(GameLoadScreen::GetMusic(scenario), "data:sound\\music\\loading\\mp\\2p_my_map.bsc");
    scenario.SetPath("data:scenarios\\mp\\another");
    EXPECT_EQ(GameLoadScreen::GetMusic(scenario), "data:sound/music/loading/default");
}
