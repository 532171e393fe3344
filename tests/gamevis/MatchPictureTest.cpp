/*
 * Draws a match with MatchPicture offscreen and checks that a soldier can be selected and sent
 * with the mouse, and that the units are drawn in one batch. The Screen here sets up window,
 * device, fonts and user interface, and must exist before a SeenMatch and outlive it. SeenMatch
 * registers the interface and the picture with the game and runs its frames. Input skips the
 * platform's queue: Send hands an event directly to the screens and returns their answer at once.
 */
#include "gamevis/MatchPicture.h"

#include "../match/DemoMatch.h"
#include "gameui/GameUI.h"
#include "gamevis/GameVisImp.h"
#include "gamevis/MatchCamera.h"
#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/pack/GuiInterface.h"
#include "kits/panel/ScreenManager.h"
#include "match/GameObjLoader.h"
#include "mods/halvorn/Hud.h"
#include "renderanim/Image.h"
#include "scene/ShaderStats.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "ui/RenderProxyImp.h"

namespace
{
constexpr int Width = 960, Height = 540;

/// A device on the offscreen display. It outlives the matches.
class Screen
{
public:
    // Each step builds on those before it: the window, then the device, then the fonts, and at
    // last the screens that draw with them.
    Screen()
    {
        // The 0 keeps a driver that is already set in the environment. It must be set before the
        // window system starts.
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        EXPECT_TRUE(Plat::Window::Setup());
        Plat::Window::SetWindowSize(0, 0, Width, Height);
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}));
        sp::Device::Instance()->SetMode({.width = Width, .height = Height});
        FontDB::Create();
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
        FontDB::Instance()->LoadAll();
        UI::ScreenManager::i()->Initialize(&mProxy, "DATA:Art\\UI\\", false);
    }
    // Takes down the screens and fonts before the device. The proxy is a member and so lives until
    // this body is done, which the screen manager relies on.
    ~Screen()
    {
        UI::ScreenManager::i()->Shutdown();
        UI::ScreenManager::ResetForTest();
        FontDB::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

private:
    RenderProxyImp mProxy;
};

class SeenMatch : public DemoMatch
{
public:
    SeenMatch()
    {
        GameUI::Register();
        MatchPicture::Register();
    }
    ~SeenMatch()
    {
        // The game is closed first, while its interface and its visuals are still registered. This
        // body runs before the destructor of DemoMatch, so the game is still there.
        game.ShutdownGameObj(false);
        MatchUI::Register(nullptr);
        GameVis::Register(nullptr);
        GameObjLoader::Clear();
    }

    /// A frame of the application.
    void RunFrame(float seconds = 0.02f)
    {
        game.GetVis()->PreUpdate();
        game.Update(true, seconds);
        game.GetVis()->Update(true, seconds);
        sp::Device& device = *sp::Device::Instance();
        if (device.BeginFrame())
        {
            device.Clear(15, 0xFF000000, 1, 0);
            UI::ScreenManager::i()->Draw(seconds);
            device.EndFrame();
        }
    }

    // Returns the pixels of the last frame drawn, row by row. If HVN_PICTURES names a folder, it
    // also saves them there.
    std::vector<uint32_t> GetPicture()
    {
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
        if (const char* folder = std::getenv("HVN_PICTURES"))
        {
            // Counts on over all matches of the process, so that later pictures don't replace
            // earlier ones: match_00, match_01 and so on.
            static int number = 0;
            ColourImage image{uint32_t(width), uint32_t(height)};
            std::copy(pixels.begin(), pixels.end(), image.data);
            // Makes the folder known as "pictures:" and has to live until the image is saved.
            const TempAlias out("pictures", "out", folder, 0, 0);
            Image::Save(Fault::Format("pictures:match_%02d.tga", number++).c_str(), image);
        }
        return pixels;
    }

    // The event is handled before this returns, without a frame in between. The result is true if
    // a screen took it.
    bool Send(int type, Plat::InputKey key, Math::Vector2f place)
    {
        Plat::InputEvent event;
        event.type = type;
        event.key = key;
        event.x = place.x;
        event.y = place.y;
        return UI::ScreenManager::i()->InjectInput(event);
    }

    static Math::Vector2f GetScreenPlace(const Math::Vector3f& place)
    {
        Math::Vector3f seen;
        MatchCamera::Get()->man.WorldToNdc(place, seen);
        // From -1 to 1 with y upwards, to 0 to 1 with y downwards: (0.5, 0.5) becomes (0.75,
        // 0.25).
        return {(seen.x + 1) / 2, (1 - seen.y) / 2};
    }

    Halvorn::Hud& GetHud() { return static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface()); }
};

TEST(MatchPicture, UnitsAreSeenSelectedAndSentWithTheMouse)
{
    TestGame::Get();
    const Screen screen;
    SeenMatch match;
    match.Start();
    match.Load();
    ASSERT_FALSE(match.game.IsLoading());
    Player* me = match.game.GetLocalPlayer();
    ASSERT_NE(me, nullptr);
    Squad* squad = me->GetSquads().at(0);
    const Entity* soldier = squad->GetEntities().at(0);

    CameraMan& camera = MatchCamera::Get()->man;
    camera.GetFocus(soldier->GetPosition());
    // Without this the camera would still be on its way, and the places worked out below would
    // belong to another view.
    camera.SnapToTarget();
    for (int i = 0; i < 5; ++i)
    {
        match.RunFrame();
    }
    match.GetPicture();

    // One unit above the soldier's position, to hit his body and not the ground at his feet.
    const Math::Vector2f onSoldier =
        SeenMatch::GetScreenPlace(soldier->GetPosition() + Math::Vector3f{0, 1, 0});
    EXPECT_TRUE(match.Send(Plat::InputEvent::Press, Plat::Key_MouseLeft, onSoldier));
    EXPECT_TRUE(match.Send(Plat::InputEvent::Release, Plat::Key_MouseLeft, onSoldier));

    const Math::Vector3f goal = soldier->GetPosition() + Math::Vector3f{8, 0, 8};
    // No release follows: the press alone has to give the order.
    EXPECT_TRUE(match.Send(Plat::InputEvent::Press, Plat::Key_MouseRight, SeenMatch::GetScreenPlace(goal)));
    const float before = Math::Length(soldier->GetPosition() - goal);
    // 100 frames of 0.02 make 2 seconds. The goal is about 11.3 away, and the soldier must come
    // more than 3 nearer.
    for (int i = 0; i < 100; ++i)
    {
        match.RunFrame();
    }
    EXPECT_LT(Math::Length(soldier->GetPosition() - goal), before - 3);
    match.GetPicture();

    // One instance serves the whole process, so counting is switched off again and the entries are
    // cleared at the end, lest they show up in another test.
    ShaderStats& statistics = ShaderStats::Instance();
    statistics.enabled = true;
    match.RunFrame();
    match.RunFrame();
    statistics.enabled = false;
    match.RunFrame();
    EXPECT_TRUE(std::any_of(statistics.entries.begin(), statistics.entries.end(),
                            [](const ShaderStats::Entry& entry) {
                                return entry.shader == "unit_box" &&
                                       entry.draws == 2; // all units at once, and once for their shadows
                            }));
    statistics.Clear();
}
}
