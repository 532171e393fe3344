#pragma once

#include <gtest/gtest.h>

#include "tests/app/RunningApp.h"
#include "tests/kits/vault/TempFolder.h"

#include "frontend/Menus.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/scripted/ScriptedFrontEnd2.h"
#include "frontend/setup/Lobby.h"
#include "kits/panel/ScreenManager.h"

/// Starts the program and lets it load until its menus stand.
inline bool StartMenus(RunningApp& run)
{
    constexpr int mostFrames = 500, framesToSettle = 50;
    run.app->SetFrontEnds(CreateMenusFactory(), nullptr);
    if (!run.Start())
    {
        return false;
    }
    for (int i = 0; i < mostFrames && !Lobby::GetModSetup(); ++i)
    {
        run.RunFrame();
    }
    for (int i = 0; i < framesToSettle; ++i)
    {
        run.RunFrame();
    }
    return Lobby::GetModSetup() != nullptr;
}

/// The program with its real menus, and with a user who starts it for the first time.
class MenusRun
{
public:
    explicit MenusRun(std::initializer_list<const char*> options = {"nomovies"})
    {
        files.Write("data/scenarios/mp/2p_demo.sgb", "map");
        setenv("SDL_VIDEODRIVER", "offscreen", 1); // with the option "window"
        mRun.emplace(options);
        mMap.emplace("data", "test", files.path + "/data", 1, StreamRead);
        mRun->app->SetFrontEnds(CreateMenusFactory(), std::make_unique<ScriptedFrontEnd2Factory>());
    }

    RunningApp* operator->() { return &*mRun; }
    UIFrontEnd& GetMenus() { return dynamic_cast<UIFrontEnd&>(*GameAppData::Get()->frontEnd); }

    static bool IsShown(const char* screen) { return UI::ScreenManager::i()->IsScreenActive(screen); }

    /// False when the screen doesn't come within 200 frames.
    bool RunUntilShown(const char* screen)
    {
        for (int i = 0; i < 200 && !IsShown(screen); ++i)
        {
            mRun->RunFrame();
        }
        return IsShown(screen);
    }

    void Click(float x, float y)
    {
        mRun->Click(x, y);
        mRun->RunFrame(1); // no double clicks
    }

    void Click(const UI::Rect2f& rect)
    {
        Click((rect.xmin + rect.xmax) / 2, (rect.ymin + rect.ymax) / 2);
        Settle();
    }

    void Click(const char* screen, const char* widget)
    {
        const UI::GenericWidget proxy(screen, widget);
        ASSERT_TRUE(IsShown(screen)) << screen;
        ASSERT_TRUE(proxy.IsBound()) << widget;
        Click(proxy.GetRect());
    }

    /// Opens the combo box and clicks the item.
    void Choose(const char* screen, const char* combo, int item)
    {
        Click(screen, combo);
        Click(UI::TextComboBox(screen, combo)->GetItemRect(item));
    }

    /// A few frames for requests and the network; tips are waved away.
    void Settle()
    {
        for (int i = 0; i < 5 && IsInMenus(); ++i)
        {
            UI::ScreenManager::i()->DeactivateScreen("ScreenTipPopup");
            mRun->RunFrame();
        }
    }

    static bool IsInMenus()
    {
        return GameAppData::Get()->state == GameAppData::InFrontEnd && !GameApp::Get()->IsRestartRequested();
    }

    static std::u16string GetText(const char* screen, const char* label)
    {
        return UI::TextLabel(screen, label).GetText().str();
    }

    /// That of the message box; empty when there is none.
    static std::u16string GetMessage()
    {
        return IsShown("MessageBoxPopup") ? GetText("MessageBoxPopup", "txtMsg") : u"";
    }

    bool StartAndShowMenu() { return mRun->Start() && RunUntilShown("FE_mm_01"); }

    TempFolder files;

private:
    std::optional<TempAlias> mMap; // goes after the program that reads it
    std::optional<RunningApp> mRun;
};

/// Begins in the main menu.
class MenusTest : public testing::Test
{
protected:
    static constexpr const char *Main = "FE_mm_01", *Tabs = "OstraOnlineTabs", *Box = "MessageBoxPopup";

    explicit MenusTest(std::initializer_list<const char*> options = {"nomovies"}) : run(options) {}
    void SetUp() override { ASSERT_TRUE(run.StartAndShowMenu()); }

    MenusRun run;
};

/// A widget in a row of a list.
template<class Proxy> struct InListRow : UI::CustomListBoxItem
{
    InListRow(const char* screen, const char* list, int row, const char* widget)
    {
        RegisterProxy(proxy, widget);
        UI::CustomListBox(screen, list).BindCustomItem(row, *this);
    }
    Proxy* operator->() { return &proxy; }

    Proxy proxy;
};
