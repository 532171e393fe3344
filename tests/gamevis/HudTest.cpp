/*
 * Plays a whole match through the HUD, with injected mouse and key events, and checks the widgets,
 * the orders, the camera and the enemies' visibility. HudTest makes the screen, loads the match
 * and runs half a second, so each test begins with a HUD that has been updated and drawn. Places
 * are fractions of the screen, from widgets as well as from the small map, so they can go straight
 * into Click. Events wait until the next frame, which is why a check follows a call that runs one.
 * HudSizes repeats the layout check for several window sizes.
 */
#include "SeenMatch.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/panel/Widgets.h"
#include "kits/world/Extensions.h"

using Plat::InputEvent;

namespace
{
/// The player's camp is on the screen.
class HudTest : public testing::Test
{
protected:
    // The size reaches the window through Screen, so a derived fixture picks its own by passing it
    // here.
    explicit HudTest(int width = 960, int height = 540) : screen(width, height)
    {
        match.Start();
        match.Load();
        me = match.game.GetLocalPlayer();
        enemy = match.game.GetWorld()->GetPlayerManager().GetPlayerAt(1);
        home = me->GetEntities().front();
        // The label has to be filled by loading alone, for no frame has run yet.
        EXPECT_EQ(GetText("lblSupplies"), u"400  +5"); // before anything was drawn
        match.RunSeconds(0.5f);
    }

    // Gives the centre as fractions of the screen: a widget from 0.2 to 0.4 across is hit at 0.3.
    static Math::Vector2f GetMiddle(const char* widget)
    {
        const MathPrim::Rect2f rect = UI::GenericWidget(Halvorn::Hud::ScreenName, widget).GetRect();
        return {(rect.xmin + rect.xmax) / 2, (rect.ymin + rect.ymax) / 2};
    }
    static std::u16string GetText(const char* widget)
    {
        return UI::TextLabel(Halvorn::Hud::ScreenName, widget).GetText().str();
    }
    static bool IsShown(const char* widget)
    {
        return UI::GenericWidget(Halvorn::Hud::ScreenName, widget).IsVisible();
    }

    /// Where a place of the world lies on the small map.
    Math::Vector2f GetMapPlace(const Math::Vector3f& place)
    {
        // The point is converted in place: WorldToMap fills it with map coordinates, and
        // MapToScreen overwrites them with the screen place that Click takes.
        GameMapInterface& map = *match.game.GetUI()->GetInterface()->GetMinimap();
        Math::Vector2f point;
        map.WorldToMap(place, point.x, point.y);
        map.MapToScreen(point.x, point.y);
        return point;
    }
    // Goes through all entities of the world and keeps the closest to the headquarters that has a
    // CaptureExt. The result is null if none has one; of two equally far, the first in the list
    // stays.
    Entity* FindNearestPoint()
    {
        Entity* nearest = nullptr;
        float least = 1e9f;
        for (Entity* entity : match.game.GetWorld()->GetEntities())
        {
            const float away = Math::Length(entity->GetPosition() - home->GetPosition());
            if (entity->GetController()->Get<CaptureExt>() && away < least)
            {
                least = away;
                nearest = entity;
            }
        }
        return nearest;
    }

    /// How much of the small map has the colour of enemies.
    long CountEnemyPixels()
    {
        // Reads what was drawn last and draws nothing itself, so a frame must have run since the
        // change that is to be counted.
        const std::vector<uint32_t> pixels = match.ReadFrame();
        const MathPrim::Rect2f map = match.game.GetUI()->GetInterface()->GetMinimap()->GetScreenRect();
        int width = 0, height = 0;
        sp::Device::Instance()->GetTargetSize(width, height);
        long count = 0;
        // The map's rectangle is in fractions and becomes pixels here: 0.75 of a height of 540 is
        // row 405. The far edges are left out.
        for (int y = int(map.ymin * float(height)); y < int(map.ymax * float(height)); ++y)
        {
            const auto row = pixels.begin() + y * width;
            // Pixels must match the side's colour exactly; those blended with the ground at a
            // mark's edge don't count.
            count += std::count(row + int(map.xmin * float(width)), row + int(map.xmax * float(width)),
                                match.GetHud().GetSideColour(enemy));
        }
        return count;
    }

    // The order of these members matters. The test game is fetched before the screen is made, and
    // the match comes last; being destroyed in reverse, the match is gone before the device it
    // draws on.
    const TestGame& files = TestGame::Get();
    Screen screen;
    SeenMatch match;
    Player *me, *enemy;
    Entity* home;
};
}

TEST_F(HudTest, ASkirmishIsPlayedWithMouseAndKeys)
{
    // squads are selected with a frame around them, and sent to a supply point on the map
    match.Drag(Plat::Key_MouseLeft, {0.1f, 0.1f}, {0.9f, 0.84f});
    ASSERT_FALSE(match.GetHud().GetSelectedEntities().empty());
    EXPECT_TRUE(IsShown("grpSelection"));
    Entity* point = FindNearestPoint();
    match.Click(Plat::Key_MouseRight, GetMapPlace(point->GetPosition()));

    // meanwhile the headquarters makes as much as the supplies allow
    match.Press('Q');
    // The second order comes by the button, the first came by its key; both must end up in the
    // same queue.
    match.Click(Plat::Key_MouseLeft, GetMiddle("btnBuild1"));
    match.RunSeconds(1);
    EXPECT_EQ(home->GetController()->Get<ProducerExt>()->GetQueue().size(), 2u);
    EXPECT_LT(me->GetResource(0), 200);
    match.Press('W');
    // This order can't be paid any more, and the player is told so by a banner.
    EXPECT_EQ(match.GetHud().GetBannerText(), Localizer::GetString(5314).str());
    // The pixels are dropped here. The call checks that the frame can be read, and saves it if
    // HVN_PICTURES is set.
    match.ReadFrame();

    match.Press('M');
    EXPECT_TRUE(IsShown("grpTacticalMap"));
    match.ReadFrame();
    // Escape has to close the map first and not go on to the menu.
    match.Press(Plat::Key_Escape);
    EXPECT_FALSE(IsShown("grpTacticalMap"));

    match.Click(Plat::Key_MouseLeft, GetMapPlace(point->GetPosition()));
    // Gives the camera time to arrive; the left click on the small map moves the view and must
    // leave the squad's order alone.
    match.RunSeconds(2);
    EXPECT_LT(Math::Length(MatchCamera::Get()->man.target - point->GetPosition()), 8);
    // Time for the squad to walk to the point and take it, and for the headquarters to finish a
    // squad.
    match.RunSeconds(16);
    EXPECT_EQ(point->GetOwner(), me);
    EXPECT_EQ(me->GetSquads().size(), 2u);
    match.ReadFrame();

    // the end of the match is the player's to leave
    enemy->AddResource(1, -enemy->GetResource(1));
    enemy->Kill(3);
    match.RunSeconds(2);
    EXPECT_TRUE(IsShown("grpGameOver"));
    EXPECT_EQ(GetText("lblResult"), u"Victory");
    EXPECT_EQ(GetText("lblReason"), u"Their victory points have run out.");
    EXPECT_TRUE(GetText("lblMatchFacts").ends_with(u" : 0"));
    match.ReadFrame();
    match.Click(Plat::Key_MouseLeft, GetMiddle("btnLeave"));
    // The whole list is compared, so a second request to leave would fail as well. The match
    // itself stays until the fixture is destroyed.
    EXPECT_EQ(match.app.transitions, std::vector<int>{AppServices::StopGame});
}

TEST_F(HudTest, EnemiesShowOnlyWhereSomebodySeesThem)
{
    const Entity* far = enemy->GetSquads().front()->GetEntities().front();
    EXPECT_FALSE(far->GetAnimator()->IsVisible());
    EXPECT_EQ(CountEnemyPixels(), 0);
    // Hiding the HUD must not uncover the enemies, unlike a cinematic, which shows them all.
    match.GetHud().ShowHud(false, 0); // under the pause menu
    match.RunSeconds(0.3f);
    EXPECT_FALSE(far->GetAnimator()->IsVisible());
    match.GetHud().ShowHud(true, 0);

    const Math::Vector3f place = home->GetPosition();
    // Puts enemies about 35 from the headquarters (25 along x and 25 along z), near enough for the
    // player's side to see them. The place is given as x and z, without height.
    Squad* raiders = match.game.GetWorld()->SpawnSquad(
        PropertyBagGroupManager::Instance()->GetGroup("sbps\\halvorn\\rifles"), enemy,
        {place.x - 25, place.z - 25});
    match.RunSeconds(2);
    const Entity* raider = raiders->GetEntities().front();
    EXPECT_TRUE(raider->GetAnimator()->IsVisible());
    EXPECT_GT(CountEnemyPixels(), 5);
    // Waits at most 20 times 0.25, so 5 seconds, and stops at the first banner. Looking this often
    // finds it soon after it appears.
    for (int i = 0; i < 20 && match.GetHud().GetBannerText().empty(); ++i) // until a shot hits
    {
        match.RunSeconds(0.25f);
    }
    EXPECT_EQ(match.GetHud().GetBannerText(), Localizer::GetString(5310).str()); // under attack

    // A and a click: fight whatever is on the way
    match.Drag(Plat::Key_MouseLeft, {0.01f, 0.07f}, {0.99f, 0.69f});
    match.Press('A');
    // The key gives no order yet. It changes what the next left click means, and the cursor tells
    // so.
    EXPECT_STREQ(match.GetHud().GetCursorName(), "attack");
    match.Click(Plat::Key_MouseLeft, GetMapPlace(raider->GetPosition()));
    match.RunSeconds(1);
    const Order* order = me->GetSquads().front()->GetController()->GetOrders().GetCurrent();
    // Has to stop the test here, as the order is read on the next line.
    ASSERT_TRUE(order);
    EXPECT_EQ(order->kind, Order::AttackMove);
    match.ReadFrame();

    match.GetHud().OnLocalPlayerChanged(nullptr); // who only watches sees everything
    match.RunSeconds(0.5f);
    EXPECT_TRUE(far->GetAnimator()->IsVisible());
}

TEST_F(HudTest, CinematicsHaveTheScreenForThemselves)
{
    // Stands in for the cinematic engine; the test starts and ends the cinematic by its flag.
    struct Cinematic : NISEngineInterface
    {
        bool IsPlaying() override { return isPlaying; }
        uint8_t GetPlayFlag() override { return 0; }
        bool isPlaying = true;
    } cinematic;
    const Entity* far = enemy->GetSquads().front()->GetEntities().front();
    match.Drag(Plat::Key_MouseLeft, {0.1f, 0.1f}, {0.9f, 0.84f});
    // A copy, to compare with the selection after the clicks.
    const std::vector<Entity*> selected = match.GetHud().GetSelectedEntities();
    // Ends the test, if it must, before the engine is set. After that there are only EXPECTs, so
    // the line that takes the engine away is reached.
    ASSERT_FALSE(selected.empty());
    ModInterface::i()->NISEngineInterface()->SetEngine(&cinematic);
    match.RunFrame();
    EXPECT_FALSE(IsShown("grpHud"));
    EXPECT_TRUE(far->GetAnimator()->IsVisible());
    match.Click(Plat::Key_MouseRight, {0.5f, 0.3f}); // on what another camera shows
    match.Click(Plat::Key_MouseLeft, {0.5f, 0.3f});
    match.RunSeconds(0.5f);
    EXPECT_FALSE(me->GetSquads().front()->GetController()->GetOrders().GetCurrent());
    EXPECT_EQ(match.GetHud().GetSelectedEntities(), selected);

    match.GetHud().ShowMessage(u"An error"); // of the mission's script
    match.game.SetPaused(true, true);
    match.RunFrame();
    EXPECT_TRUE(IsShown("lblCinematicHint"));
    // The hint joins the message and the pause, each on its own line, since the HUD that would
    // show them is hidden.
    EXPECT_EQ(match.GetHud().GetCinematicHint(), u"An error\nPaused. Press any key to go on.");
    match.ReadFrame();
    match.Press(' ');
    EXPECT_FALSE(match.game.IsPaused());
    EXPECT_FALSE(IsShown("lblCinematicHint"));

    cinematic.isPlaying = false;
    match.RunSeconds(0.3f);
    EXPECT_TRUE(IsShown("grpHud"));
    EXPECT_FALSE(far->GetAnimator()->IsVisible());
    // The cinematic lives on this function's stack, while the fixture's match is closed later, so
    // the pointer must be withdrawn here.
    ModInterface::i()->NISEngineInterface()->SetEngine(nullptr);
}

TEST_F(HudTest, WhoeverSteeredTheCameraHasTheMouseBack)
{
    // The test holds Alt to turn the camera and Up to scroll it.
    match.app.keys = {{4, {{Plat::Key_Alt}}}, {9, {{Plat::Key_MouseMiddle}}}, {12, {{Plat::Key_Up}}}};
    const CameraMan& camera = MatchCamera::Get()->man;
    // Clicks the small map and tells whether the camera looks there after that one frame. Height
    // is left out, as the ground isn't level with the place given. It fails if a former movement
    // still holds the mouse or the camera.
    const auto lookByMap = [&](const Math::Vector3f& place) {
        match.Click(Plat::Key_MouseLeft, GetMapPlace(place));
        return Math::Length(Math::Vector3f{camera.target.x - place.x, 0, camera.target.z - place.z}) < 4;
    };
    // Keeps a key down over at least two frames. What meanwhile injects arrives with the second,
    // while the key is still held.
    const auto hold = [&](int key, const auto& meanwhile) {
        match.SendKey(InputEvent::Press, key);
        match.RunFrame();
        meanwhile();
        match.RunFrame();
        match.SendKey(InputEvent::Release, key);
        match.RunFrame();
    };

    hold(Plat::Key_Up, [] { // scrolls while the wheel zooms
        InputEvent wheel;
        wheel.type = InputEvent::Wheel;
        wheel.key = Plat::Key_WheelUp;
        wheel.x = wheel.y = 0.5f;
        wheel.wheel = 1;
        Plat::Input::Inject(wheel);
    });
    EXPECT_TRUE(lookByMap({0, 0, 0}));
    // Copied, because camera is a reference and changes with the next frame.
    const float orbit = camera.orbit;
    hold(Plat::Key_Alt, [&] { match.Send(InputEvent::Move, 0, {0.1f, 0}); });
    EXPECT_NE(camera.orbit, orbit);
    EXPECT_TRUE(lookByMap({20, 0, 20}));

    // the menu takes the keys while one is held
    hold(Plat::Key_Up, [&] { match.Press(Plat::Key_Escape); });
    ASSERT_TRUE(UI::ScreenManager::i()->IsCovered(Halvorn::Hud::ScreenName));
    match.Press(Plat::Key_Escape);
    ASSERT_FALSE(UI::ScreenManager::i()->IsCovered(Halvorn::Hud::ScreenName));
    const Math::Vector3f before = camera.target;
    // Two long frames, so that even slow scrolling would move the target; it has to stay exactly
    // where it was.
    match.RunFrame(0.2f);
    match.RunFrame(0.2f);
    EXPECT_EQ(Math::Length(camera.target - before), 0) << "scrolls though nothing is held";
}

TEST_F(HudTest, SquadsAreKeptUnderNumbers)
{
    Squad* squad = me->GetSquads().front();
    // Worked out anew for each click, since soldiers and camera may have moved. One unit above the
    // ground aims at the body and not at the feet.
    const auto onSquad = [&] {
        return SeenMatch::GetScreenPlace(squad->GetEntities().front()->GetPosition() +
                                         Math::Vector3f{0, 1, 0});
    };
    match.Click(Plat::Key_MouseLeft, onSquad());
    // One soldier is clicked, and his whole squad of four is selected.
    EXPECT_EQ(match.GetHud().GetSelectedEntities().size(), 4u);
    match.SendKey(InputEvent::Press, Plat::Key_Control);
    match.Press('3');
    // No frame runs here, so this release waits and arrives with the click below, ahead of Shift
    // and the mouse. The order of the calls is the order in which the HUD sees them.
    match.SendKey(InputEvent::Release, Plat::Key_Control);
    match.SendKey(InputEvent::Press, Plat::Key_Shift);
    match.Click(Plat::Key_MouseLeft, onSquad()); // out again
    // Arrives together with the 3 below and before it, so the number is pressed without Shift.
    match.SendKey(InputEvent::Release, Plat::Key_Shift);
    EXPECT_TRUE(match.GetHud().GetSelectedEntities().empty());
    match.Press('3');
    EXPECT_EQ(match.GetHud().GetSelectedEntities().size(), 4u);
}

TEST_F(HudTest, PlayersWriteToEachOther)
{
    match.Press(Plat::Key_Enter);
    match.Press('Q'); // builds nothing now
    // Letters are written by Character events; the press of Q above carries none. This one is
    // taken in the same frame as the Enter that follows, and before it.
    match.SendKey(InputEvent::Character, 0, u'q');
    match.Press(Plat::Key_Enter);
    EXPECT_EQ(GetText("chat_box"), u"Änne: q");
    EXPECT_FALSE(IsShown("chat_entry"));
    match.RunSeconds(1);
    // The supplies are untouched, so the Q didn't reach the build keys.
    EXPECT_EQ(me->GetResource(0), 400);
    // With the second above, the line is now older than LineSeconds and must be gone.
    match.RunSeconds(Halvorn::ChatPanel::LineSeconds);
    EXPECT_EQ(GetText("chat_box"), u"");
}

class HudSizes : public HudTest, public testing::WithParamInterface<std::pair<int, int>>
{
protected:
    // The parameter is already set when the fixture is constructed, so the window is made in the
    // right size at once.
    HudSizes() : HudTest(GetParam().first, GetParam().second) {}
};

// Narrow, usual and very wide: 1.33, 1.78 and 2.39 times as wide as high.
INSTANTIATE_TEST_SUITE_P(Windows, HudSizes,
                         testing::Values(std::pair(800, 600), std::pair(1920, 1080), std::pair(3440, 1440)));

TEST_P(HudSizes, NothingCoversAnythingElse)
{
    // Selects without the mouse, so that the panel of the selection is there to be measured.
    match.GetHud().Select(me->GetSquads().front()->GetEntities(), false);
    match.RunFrame();
    match.ReadFrame();
    const auto getRect = [](const char* widget) {
        return UI::GenericWidget(Halvorn::Hud::ScreenName, widget).GetRect();
    };
    const MathPrim::Rect2f map = getRect("minimap"), selection = getRect("grpSelection"),
                           build = getRect("grpBuild");
    const auto [width, height] = GetParam();
    // The map must be square in pixels, not in fractions. At 800 by 600, 0.18 of the width and
    // 0.24 of the height are both 144 pixels.
    EXPECT_NEAR((map.xmax - map.xmin) * float(width), (map.ymax - map.ymin) * float(height), 1);
    // From left to right: map, selection, build buttons, edge of the screen. Each must end before
    // the next begins.
    EXPECT_LT(map.xmax, selection.xmin);
    EXPECT_LT(selection.xmax, build.xmin);
    EXPECT_LT(build.xmax, 1);
}
