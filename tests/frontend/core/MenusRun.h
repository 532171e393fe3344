#pragma once

#include "tests/app/RunningApp.h"
#include "tests/kits/vault/TempFolder.h"

#include "frontend/core/ScriptedFrontEnd2.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/menus/MenuForms.h"
#include "frontend/online/OnlineForms.h"
#include "kits/panel/ScreenManager.h"

/// The program with its real menus, and with a user who starts it for the first time.
class MenusRun
{
public:
    explicit MenusRun(std::initializer_list<const char*> options = {"nomovies"})
    {
        files.Write("data/scenarios/mp/2p_demo.sgb", "map");
        mRun.emplace(options);
        mMap.emplace("data", "test", files.path + "/data", 1, StreamRead);
        auto menus = std::make_unique<UIFrontEndFactory>();
        RegisterMenuForms(menus->GetForms());
        RegisterOnlineForms(menus->GetForms());
        mRun->app->SetFrontEnds(std::move(menus), std::make_unique<ScriptedFrontEnd2Factory>());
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
        for (const auto type : {Plat::InputEvent::Press, Plat::InputEvent::Release})
        {
            Plat::InputEvent event;
            event.type = type;
            event.device = 0;
            event.key = Plat::Key_MouseLeft;
            event.x = x;
            event.y = y;
            Plat::Input::Inject(event);
        }
        mRun->RunFrame(1); // no double clicks
    }

    bool StartAndShowMenu() { return mRun->Start() && RunUntilShown("FE_mm_01"); }

    TempFolder files;

private:
    std::optional<TempAlias> mMap; // goes after the program that reads it
    std::optional<RunningApp> mRun;
};
