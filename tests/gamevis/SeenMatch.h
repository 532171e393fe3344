/*
 * Gives the tests an offscreen display and a match that takes the path of the real application.
 * Screen sets up what lasts longer than a match, so it must be made before a SeenMatch and
 * destroyed after it. The helpers for mouse and keys put events into the platform's queue; Update
 * fetches them, lets the screens handle them, and then advances the match. RunFrame also draws,
 * and ReadFrame returns what was drawn last.
 */
#pragma once
// A match as the player has it before him: drawn on the offscreen display, steered with mouse and keys.

#include "gameui/GameUI.h"
#include "gamevis/GameVisImp.h"
#include "gamevis/MatchCamera.h"
#include "gamevis/MatchVisuals.h"
#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/pack/GuiInterface.h"
#include "kits/panel/ScreenManager.h"
#include "match/BlueprintPrecache.h"
#include "match/GameObjLoader.h"
#include "match/peers/GameObjChat.h"
#include "mods/halvorn/Hud.h"
#include "renderanim/image/Image.h"
#include "tests/match/DemoMatch.h"
#include "tests/match/NullMatchUI.h"
#include "tests/simvis/ModelsAndActions.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "ui/RenderProxyImp.h"

/// A device on the offscreen display. It outlives the matches.
class Screen
{
public:
    explicit Screen(int width = 960, int height = 540)
    {
        // Has to come before the window is set up. The 0 leaves a driver alone that the
        // environment already names.
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        EXPECT_TRUE(Plat::Window::Setup());
        Plat::Window::SetWindowSize(0, 0, width, height);
        Plat::Input::Setup(false);
        sp::Device::InspectDevices({});
        EXPECT_TRUE(sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}));
        sp::Device::Instance()->SetMode({.width = uint32_t(width), .height = uint32_t(height)});
        // The models are made between the device, which must be there first, and the user
        // interface.
        mModels.emplace();
        FontDB::Create();
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
        FontDB::Instance()->LoadAll();
        UI::ScreenManager::i()->Initialize(&mProxy, "DATA:Art\\UI\\", false);
    }
    // Goes backwards through the constructor, so that nothing outlives the device it was made
    // with.
    ~Screen()
    {
        UI::ScreenManager::i()->Shutdown();
        UI::ScreenManager::ResetForTest();
        FontDB::Destroy();
        mModels.reset();
        sp::Device::Shutdown();
        Plat::Input::Shutdown();
    }

private:
    RenderProxyImp mProxy;
    // Optional so that it can be made in the middle of the constructor and destroyed in the middle
    // of the destructor. A plain member would exist before the device and outlast it.
    std::optional<ModelsAndActions> mModels;
};

class SeenMatch : public DemoMatch
{
public:
    SeenMatch()
    {
        GameUI::Register();
        MatchVisuals::Register();
        // Whatever text is handed to this function, it answers with an empty string.
        GameObjChat::Register([](std::u16string_view) { return std::u16string(); });
    }
    ~SeenMatch()
    {
        // Comes first, so that the game closes while its interface, chat and visuals are still
        // registered. After that the registrations go, as they would otherwise reach into the next
        // match.
        game.ShutdownGameObj(false);
        NullMatchUI::Register();
        MatchChat::Register(nullptr);
        GameVis::Register(nullptr);
        GameObjLoader::Clear();
        BlueprintPrecache::SetLoader(nullptr);
    }

    /// A frame of the application.
    void RunFrame(float seconds = 0.02f)
    {
        // Input and simulation go on even if the device can't begin a frame; then there is just no
        // new picture.
        Update(seconds);
        sp::Device& device = *sp::Device::Instance();
        if (device.BeginFrame())
        {
            device.Clear(sp::ClearAll, 0xFF000000, 1, 0);
            UI::ScreenManager::i()->Draw(seconds);
            device.EndFrame();
        }
    }

    /// One frame of the application for each of the simulation; only the last is drawn.
    void RunSeconds(float seconds)
    {
        constexpr float step = World::FrameSeconds;
        // Rounds up to whole steps: with a step of 0.125, 0.3 seconds take 3 updates. The frame
        // drawn at the end adds its own 0.02, so slightly more time passes than asked for, and
        // even 0 seconds run one frame.
        for (float passed = 0; passed < seconds; passed += step)
        {
            Update(step);
        }
        RunFrame();
    }

    /// As players have it, with several frames of the application for one of the simulation. None is drawn.
    void RunAt(int framesPerSecond, float seconds)
    {
        // Rounded to the nearest whole frame: 30 a second for 0.25 seconds are 7.5, so 8 frames.
        const int frames = int(std::lround(seconds * float(framesPerSecond)));
        for (int i = 0; i < frames; ++i)
        {
            Update(1 / float(framesPerSecond));
        }
    }

    // Draws nothing, so what has changed since the last drawn frame isn't in it. The pixels come
    // row by row, and are also saved if HVN_PICTURES names a folder.
    std::vector<uint32_t> ReadFrame()
    {
        std::vector<uint32_t> pixels;
        int width = 0, height = 0;
        EXPECT_TRUE(sp::Device::Instance()->ReadBackBuffer(pixels, width, height));
        if (const char* folder = std::getenv("HVN_PICTURES"))
        {
            // Shared by all matches of the process, so that no picture overwrites an earlier one
            // of the same run.
            static int number = 0;
            ColourImage image{uint32_t(width), uint32_t(height)};
            std::copy(pixels.begin(), pixels.end(), image.data);
            // "pictures:" stands for the folder as long as this object lives, so the image must be
            // saved before the block ends.
            const TempAlias out("pictures", "out", folder, 0, 0);
            Image::Save(Fault::Format("pictures:match_%02d.tga", number++).c_str(), image);
        }
        return pixels;
    }

    // What the player does. It arrives with the next frame.

    void Send(int type, int key, Math::Vector2f place)
    {
        Plat::InputEvent event;
        event.type = type;
        event.key = Plat::InputKey(key);
        event.x = place.x;
        event.y = place.y;
        Plat::Input::Inject(event);
    }
    // The pointer is moved first, so that whatever lies under it is known before the press. All
    // three events are handled in one frame, in this order.
    void Click(int button, Math::Vector2f place)
    {
        Send(Plat::InputEvent::Move, 0, place);
        Send(Plat::InputEvent::Press, button, place);
        Send(Plat::InputEvent::Release, button, place);
        RunFrame();
    }
    // Needs two frames: the first sees the button held at the far end, the second sees it released
    // there. Afterwards the selection is complete.
    void Drag(int button, Math::Vector2f from, Math::Vector2f to)
    {
        Send(Plat::InputEvent::Press, button, from);
        Send(Plat::InputEvent::Move, 0, to);
        RunFrame();
        Send(Plat::InputEvent::Release, button, to);
        RunFrame();
    }
    // Unlike Send it sets the device and no place. Text goes in as a Character event with the key
    // 0; a press or release needs no character.
    void SendKey(int type, int key, char32_t character = 0)
    {
        Plat::InputEvent event;
        event.type = type;
        event.device = 1;
        event.key = Plat::InputKey(key);
        event.character = character;
        Plat::Input::Inject(event);
    }
    // Works for hotkeys but writes no text, as no character is sent. Keys held by an earlier
    // SendKey stay down meanwhile.
    void Press(int key)
    {
        SendKey(Plat::InputEvent::Press, key);
        SendKey(Plat::InputEvent::Release, key);
        RunFrame();
    }

    // Turns a place of the world into the fractions that Click and Drag take, for the camera as it
    // is now. The camera gives -1 to 1 with y upwards; (0.5, 0.5) becomes (0.75, 0.25).
    static Math::Vector2f GetScreenPlace(const Math::Vector3f& place)
    {
        Math::Vector3f seen;
        MatchCamera::Get()->man.WorldToNdc(place, seen);
        return {(seen.x + 1) / 2, (1 - seen.y) / 2};
    }

    // The cast isn't checked at run time; it holds as long as the mod's interface is the Halvorn
    // HUD.
    Halvorn::Hud& GetHud() { return static_cast<Halvorn::Hud&>(*ModInterface::i()->GuiInterface()); }

    /// A frame that isn't drawn.
    void Update(float seconds)
    {
        // Input comes before the simulation, so an order given by a click is there when the match
        // advances in the same frame. The screens are updated last and so show the new state.
        Plat::Input::Poll();
        UI::ScreenManager::i()->DoInput();
        game.GetVis()->PreUpdate();
        game.Update(true, seconds);
        game.GetVis()->Update(true, seconds);
        UI::ScreenManager::i()->Update(seconds);
    }
};
