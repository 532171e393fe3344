// The dialogs as a player sees and uses them. With HVN_PICTURES=<folder> each one leaves an image there.

#include "RunningMatch.h"

#include "gamevis/MatchVisuals.h"
#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "match/GameObjLoader.h"
#include "match/GameVis.h"
#include "mods/halvorn/Hud.h"
#include "renderanim/image/Image.h"

namespace
{
// A running match with its visuals registered, which remembers the last picture so that the next
// can be compared with it.
class SeenMatch : public RunningMatch
{
public:
    SeenMatch() : RunningMatch({"window", "pressanykey"}) { MatchVisuals::Register(); }
    // This body runs before the destructor of RunningMatch, so the visuals are signed off while
    // the match's own objects still exist.
    ~SeenMatch()
    {
        GameVis::Register(nullptr);
        GameObjLoader::Clear();
    }

    /// The share of the frame that differs from the one before.
    float Look(const char* name)
    {
        run.RunFrame();
        run.RunFrame();
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
        if (const char* folder = std::getenv("HVN_PICTURES"))
        {
            ColourImage image{uint32_t(width), uint32_t(height)};
            std::copy(pixels.begin(), pixels.end(), image.data);
            // The alias lives only for this one picture, so each call can add it afresh under the
            // same name.
            FilePath::AddAlias("pictures", "test", 0, FilePathHD::Create(folder, StreamWrite, true, false));
            Image::Save(Fault::Format("pictures:dialog-%s.tga", name).c_str(), image);
            FilePath::RemoveAlias("pictures", "test");
        }
        // The first picture has none before it and is compared with zeros. Its share says little,
        // so tests use it just as the starting point for the next.
        mBefore.resize(pixels.size());
        int changed = 0;
        for (size_t i = 0; i < pixels.size(); ++i)
        {
            changed += pixels[i] != mBefore[i];
        }
        mBefore = std::move(pixels);
        // The new picture is already in mBefore, whose size is therefore that of the pixels just
        // counted: 120000 changed of 480000 give 0.25.
        return float(changed) / float(mBefore.size());
    }

private:
    std::vector<uint32_t> mBefore;
};
}

TEST(DialogFrames, AnEveningWithAllDialogs)
{
    // Overrides the environment, and must happen before SeenMatch is built.
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    SeenMatch match;
    match.Start();
    match.Load();
    match.Play(2);
    auto& hud = static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface());
    Entity* soldier = match.GetMatch().GetLocalPlayer()->GetSquads().at(0)->GetEntities().at(0);
    hud.Select({soldier}, false);
    hud.OrderTo({soldier->GetPosition().x + 12, soldier->GetPosition().z + 2}, nullptr, false);
    hud.OrderTo({soldier->GetPosition().x + 8, soldier->GetPosition().z - 20}, nullptr, true);
    match.Play(0.5);
    // The result is not checked here; the call leaves the picture that the menu is compared with.
    match.Look("paths");

    match.Press(Plat::Key_Escape);
    EXPECT_GT(match.Look("menu"), 0.5f); // what lies below is darker
    match.Click("pause_menu", "bttn_options");
    // A press at 0.3 of a slider that ends at 255 gives about 76, which is why less than 100 is
    // expected after saving.
    match.Mouse(Plat::InputEvent::Press, "pause_options", "slider_bar_music_volume", 0.3f);
    match.Mouse(Plat::InputEvent::Release, "pause_options", "slider_bar_music_volume", 0.3f);
    EXPECT_GT(match.Look("options"), 0.1f);
    match.Click("pause_options", "bttn_pause_options_save");
    EXPECT_LT(SystemConfig::GetSetting("MusicVolume"), 100u);

    match.Click("pause_menu", "bttn_save_game");
    match.Type("Before the ford");
    EXPECT_GT(match.Look("save"), 0.01f);
    match.Press(Plat::Key_Enter);
    EXPECT_GT(match.Look("saved"), 0.01f);
    match.Press(Plat::Key_Enter);
    // The open menu holds the match still, so this is also the frame that was saved.
    const uint32_t saved = match.GetMatch().GetCurrentFrame();

    match.Click("pause_menu", "bttn_load_game");
    EXPECT_GT(match.Look("load"), 0.01f);
    match.Press(Plat::Key_Enter);
    // Loading begins while frames run, so a moment is played before Load waits for the match. By
    // then it may have moved on, hence "at least" the saved frame.
    match.Play(0.25);
    match.Load();
    EXPECT_GE(match.GetMatch().GetCurrentFrame(), saved);
    EXPECT_GT(match.Look("loaded"), 0.5f);

    match.Play(1);
    match.Press(Plat::Key_Escape);
    match.Click("pause_menu", "bttn_quit_game");
    EXPECT_GT(match.Look("question"), 0.01f);
    // The first Escape takes away the question, the second the menu, and the match runs again.
    match.Press(Plat::Key_Escape);
    match.Press(Plat::Key_Escape);
    // The other side gives up, so the match ends and the HUD offers to save the replay.
    match.GetMatch().KillSimPlayer(GameObj::Surrender, match.GetInfo().players[1].simPlayerId);
    match.Play(1);
    match.Look("end");
    match.Click("halvorn_hud", "btnSaveReplay");
    match.Type("The bridge holds");
    EXPECT_GT(match.Look("replay"), 0.01f);
    match.Press(Plat::Key_Enter);
    EXPECT_FALSE(match.IsShown("SaveReplayPopup"));
    match.GetHudSide().LeaveGame(false);
    // Leaving is only asked for above; the match stops in the next frame.
    match.run.RunFrame();
    EXPECT_FALSE(match.GetMatch().IsRunning());
}

TEST(Groups, AGroupIsShownWhenItsNumberIsPressedTwiceAtOnce)
{
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    SeenMatch match;
    match.Start();
    match.Load();
    auto& hud = static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface());
    const Entity& man = *match.GetMatch().GetLocalPlayer()->GetSquads().at(0)->GetEntities().at(0);
    // Measured from the point the camera looks at, not from the camera itself, so its height and
    // tilt do not count.
    const auto getDistance = [&] {
        return Math::Length(match.GetMatch().GetView().gameCamera->GetTargetPosition() - man.GetPosition());
    };
    hud.Select(man.GetSquad()->GetEntities(), false);
    // Control must stay down while the number is pressed, so its press and release are sent
    // separately.
    match.run.SendKey(Plat::InputEvent::Press, Plat::Key_Control);
    match.Press(Plat::InputKey('1'));
    match.run.SendKey(Plat::InputEvent::Release, Plat::Key_Control);
    match.run.RunFrame();
    hud.Select({}, false);
    // The man must stand more than 20 from the origin, or the distances below would prove nothing.
    hud.LookAt({0, 0, 0});
    match.Play(5);
    // With a second between them two presses count as single ones: the group is selected, but the
    // camera stays where it is.
    for (int i = 0; i < 2; ++i)
    {
        match.Press(Plat::InputKey('1'));
        match.Play(1);
        EXPECT_GT(getDistance(), 20);
        EXPECT_FALSE(hud.GetSelectedEntities().empty());
    }
    // No time is played between these two, so they count as a pair; then the camera gets five
    // seconds to arrive.
    match.Press(Plat::InputKey('1'));
    match.Press(Plat::InputKey('1'));
    match.Play(5);
    EXPECT_LT(getDistance(), 5);
    match.run.app->RequestTransition(GameApp::StopGame);
    // Carries out the stop while the visuals are still registered; the destructor of SeenMatch
    // signs them off afterwards.
    match.run.RunFrame();
}
