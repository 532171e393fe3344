/*
 * Starts the program, leads it into a skirmish and lets a test play it by hand. The constructor
 * launches the app and selects a player profile, Start sets up the match and begins its load, and
 * Load runs frames until it is over. GetMatch, GetUI and GetHudSide need a match, so they are for
 * use after Start or after a fixture has made its own. Nothing moves between calls: time passes in
 * the frames that Play and the input helpers run.
 */
#pragma once
// The whole program with a skirmish on the demo's map, and the hands of its player.

#include "tests/app/RunningApp.h"

#include <gtest/gtest.h>

#include "gameui/GameUI.h"
#include "kits/pack/GuiInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "match/GameObj.h"
#include "tests/match/NullMatchUI.h"
#include "world/WorldManager.h"

class RunningMatch
{
public:
    // The default option lets the load finish without a key. GameUI is registered before the
    // program starts, because GetUI casts the match's UI to it unchecked.
    explicit RunningMatch(std::initializer_list<const char*> options = {"pressanykey"}) : run(options)
    {
        GameUI::Register();
        run.frontEnd.isLoadingMod = true;
        EXPECT_TRUE(run.Start());
        PlayerProfileMan::Get()->CreateProfile(u"Anton");
        EXPECT_TRUE(PlayerProfileMan::Get()->SelectProfile(u"Anton", "OstraHvn"));
        // Forgets what the launch itself noted, so a test can compare the whole list with what its
        // match caused.
        run.frontEnd.startTypes.clear();
    }
    // The registration outlives this object, so the empty UI is put in place for tests that
    // follow.
    ~RunningMatch() { NullMatchUI::Register(); }

    GameObj& GetMatch() const { return *GameAppData::Get()->gameObj; }
    GameInfo& GetInfo() const { return GameAppData::Get()->gameInfo; }
    GameUI& GetUI() const { return static_cast<GameUI&>(*GetMatch().GetUI()); }
    UIInterface& GetHudSide() const { return *GetUI().GetInterface(); }

    /// Begins to load it.
    void Start()
    {
        GameInfo& info = GetInfo();
        info.SetupFromScenario(WorldManager::Get()->FindScenarioDesc(-1, "2p_demo"));
        info.gameType = GameInfo::Skirmish;
        info.SetDefaultOptions();
        info.SetWinConditions({2});
        // Needed by tests that save a replay of this match.
        info.recordGame = true;
        info.players[0].raceName = "allies";
        info.players[1].raceName = "axis";
        int32_t reason = 0;
        ModInterface::i()->SetupBegin(true);
        ASSERT_TRUE(info.Validate(true, reason, false) && info.ValidateWithMod(reason)) << reason;
        info.ApplyToModSetup();
        ModInterface::i()->SetupEnd();
        run.app->RequestTransition(GameApp::StartGame);
        // The transition is merely requested above; this frame carries it out.
        run.RunFrame();
    }

    void Load()
    {
        // Gives up after 200 frames of 0.125 s, or 25 seconds, and then the assertion fails.
        for (int i = 0; i < 200 && GetMatch().IsLoading(); ++i)
        {
            run.RunFrame(0.125);
        }
        ASSERT_TRUE(GetMatch().IsRunning() && !GetMatch().IsLoading());
    }

    void Play(double seconds)
    {
        // Rounds up to whole frames: 0.5 runs four, 0.3 runs three. The step of 0.125 is exact in
        // binary, so long waits gather no error.
        for (double time = 0; time < seconds; time += 0.125)
        {
            run.RunFrame(0.125);
        }
    }

    static bool IsShown(const char* screen) { return UI::ScreenManager::i()->IsScreenActive(screen); }

    // Aims at the widget's middle in height and at a share of its width: from 100 to 300, a share
    // of 0.25 gives 150. The place is turned from screen into window coordinates, which the event
    // needs. The screen has to exist.
    void Mouse(int type, const char* screen, const char* widget, float share = 0.5f)
    {
        const UI::Rect2f rect = UI::WidgetProxy(screen, widget).GetRect();
        const UI::Point place = UI::ScreenManager::i()->FindScreen(screen)->ScreenToWindow(
            rect.xmin + (rect.xmax - rect.xmin) * share, (rect.ymin + rect.ymax) / 2);
        Plat::InputEvent event;
        event.type = type;
        event.key = type == Plat::InputEvent::Move ? Plat::Key_None : Plat::Key_MouseLeft;
        event.x = place.x;
        event.y = place.y;
        Plat::Input::Inject(event);
        // A Click runs this twice, so it costs 0.8 s of play.
        run.RunFrame(0.4); // no double clicks
    }

    void Click(const char* screen, const char* widget)
    {
        Mouse(Plat::InputEvent::Press, screen, widget);
        Mouse(Plat::InputEvent::Release, screen, widget);
    }

    void Press(Plat::InputKey key)
    {
        run.Press(key);
        run.RunFrame();
    }

    // Queues the letters and runs one frame for the whole text. It is meant for ASCII, since each
    // char becomes a character of its own.
    void Type(std::string_view text)
    {
        for (const char letter : text)
        {
            Plat::InputEvent event;
            event.type = Plat::InputEvent::Character;
            event.device = 1;
            event.character = char32_t(letter);
            Plat::Input::Inject(event);
        }
        run.RunFrame();
    }

    RunningApp run;
};
