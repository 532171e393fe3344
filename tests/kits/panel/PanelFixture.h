/*
 * Gives each panel test a fresh screen manager, a clock that the test moves and a temporary folder
 * that answers to the "data" alias. Load puts Lua text into that folder and lets the manager read
 * it like a real file. Events go through InjectInput, callbacks write with Note, and Log returns
 * the entries and empties them.
 */
#pragma once
#include "kits/fault/TestLog.h"
#include "kits/host/System.h"
#include "kits/host/TestHost.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/vault/FilePath.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace UI
{
/// Screens from texts, a player made of injected events, and a log of the callbacks.
class PanelTest : public testing::Test
{
public:
    PanelTest()
    {
        Plat::ResetForTest();
        Plat::Time::SetClock(&clock);
        // The process id keeps test processes that run at the same time out of each other's
        // folders.
        folder = std::filesystem::temp_directory_path() / ("panel" + std::to_string(::getpid()));
        std::filesystem::create_directories(folder);
        FilePath::AddAlias("data", "paneltest", 0,
                           FilePathHD::Create(folder.string(), StreamReadWrite, true, false));
        // The manager is shared by all tests in the process. The reference to it was taken before
        // this body ran, so the reset must leave the object in place.
        ScreenManager::ResetForTest();
        manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
    }

    ~PanelTest() override
    {
        // Comes first, while the proxy, the clock and the folder still exist.
        ScreenManager::ResetForTest();
        FilePath::RemoveAlias("data", "paneltest");
        Plat::Time::SetClock(nullptr);
        std::filesystem::remove_all(folder);
    }

    void Write(const std::string& name, const std::string& lua)
    {
        const auto file = FilePath::OpenStream("data:UI/" + name + ".lua", StreamWrite);
        file->Write(lua.data(), lua.size());
        file->Close();
    }

    Screen* Load(const std::string& name, const std::string& lua)
    {
        Write(name, lua);
        Screen* screen = manager.LoadScreen(name.c_str());
        // A refused file gives null, which goes to ActivateScreen and back to the caller; the
        // mutation test counts on that.
        manager.ActivateScreen(screen);
        return screen;
    }

    void Point(float x, float y)
    {
        at = {x, y};
        manager.InjectInput({.type = Plat::InputEvent::Move, .x = x, .y = y});
    }

    bool Press(Plat::InputKey key = Plat::Key_MouseLeft) { return Send(Plat::InputEvent::Press, key); }
    bool Release(Plat::InputKey key = Plat::Key_MouseLeft) { return Send(Plat::InputEvent::Release, key); }

    /// Presses and releases in the middle of the rectangle, a second after whatever was before.
    void Click(const Rect2f& r, Plat::InputKey key = Plat::Key_MouseLeft)
    {
        // The clock counts microseconds. ClickAgain leaves it alone, for clicks that should follow
        // closely.
        clock.now += 1'000'000;
        ClickAgain(r, key);
    }

    void ClickAgain(const Rect2f& r, Plat::InputKey key = Plat::Key_MouseLeft)
    {
        // Presses and releases carry the last point, so the pointer has to move first.
        Point((r.xmin + r.xmax) / 2, (r.ymin + r.ymax) / 2);
        Press(key);
        Release(key);
    }

    void Key(Plat::InputKey key)
    {
        Press(key);
        Release(key);
    }

    void Type(std::u32string_view text)
    {
        // Characters are events of their own; no key is pressed or released for them.
        for (const char32_t c : text)
        {
            manager.InjectInput({.type = Plat::InputEvent::Character, .device = 1, .character = c});
        }
    }

    void Note(const std::string& what) { log += log.empty() ? what : " " + what; }
    std::string Log() { return std::exchange(log, {}); }

    Plat::FakeClock clock;
    Fault::TestLog messages;
    NullRenderProxy proxy;
    ScreenManager& manager = *ScreenManager::i();
    std::filesystem::path folder;
    UI::Point at{0, 0};
    std::string log;

private:
    bool Send(int type, Plat::InputKey key)
    {
        // Key numbers from the left mouse button upwards belong to device 0, the mouse, and lower
        // ones to device 1, the keyboard.
        const int device = key >= Plat::Key_MouseLeft ? 0 : 1;
        return manager.InjectInput({.type = type, .device = device, .key = key, .x = at.x, .y = at.y});
    }
};
}
