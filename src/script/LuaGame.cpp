#include "script/LuaGame.h"

#include "app/GameAppData.h"
#include "kits/calc/Types.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchUI.h"
#include "match/setup/AppServices.h"
#include "match/setup/MatchEnd.h"
#include "scene/ScreenFade.h"

namespace
{
ScreenFade* FindFade()
{
    GameObj* match = GameObj::Get();
    return match && match->GetVis() ? match->GetVis()->GetScreenFade() : nullptr;
}

class ScreenFadeWaitObject final : public VeskEventSystem::WaitObject
{
public:
    bool IsDone() override
    {
        const ScreenFade* fade = FindFade(); // null while new graphics settings rebuild the view
        return !fade || fade->layers[ScreenFade::ScriptLayer].remaining <= 0;
    }
    void Skip() override {}
};

void FadeScreen(GameObj&, World& world, float red, float green, float blue, float alpha, float seconds)
{
    if (ScreenFade* fade = FindFade())
    {
        fade->SetColour(MathPrim::Colour::FromFloats(red, green, blue, alpha), ScreenFade::ScriptLayer,
                        seconds);
        world.GetSimManager().GetVesk()->GetEventSystem()->AddWaitObject(new ScreenFadeWaitObject);
    }
}

/// Does nothing without a user interface.
template<class Function> auto WithInterface(Function function)
{
    return [=](GameObj& match) {
        if (MatchUI* ui = match.GetUI())
        {
            function(*ui);
        }
    };
}

template<void (DLLGuiInterface::*show)(const char16_t*)> void TellHud(GameObj&, LocString text)
{
    if (DLLGuiInterface* hud = ModInterface::i() ? ModInterface::i()->GuiInterface() : nullptr)
    {
        (hud->*show)(text.c_str());
    }
}

float GetSeconds()
{
    return float(double(Plat::Time::GetTimeMilliseconds()) / 1000);
}

void QuitProgram()
{
    dbTimeStampedTracefAux("GAME - Quiting App...");
    AppServices::Get().Quit(0);
}
}

bool LuaGame::RegisterFunctions(LuaConfig& state)
{
    BindMatch(state, "Game_EnableInput", [](GameObj& match, bool on) {
        if (match.GetUI())
        {
            match.GetUI()->EnableInput(!on);
        }
    });
    BindMatch(state, "Game_ShowSystemMessage", TellHud<&DLLGuiInterface::ShowMessage>);
    BindMatch(state, "Game_HideSystemMessage", TellHud<&DLLGuiInterface::HideMessage>);
    BindMatch(state, "Game_ScreenFade", FadeScreen);
    Bind(state, "Game_GetRenderFrameCount", [] {
        const GameAppData* app = GameAppData::Get();
        return AnswerHere("Game_GetRenderFrameCount", app ? unsigned(app->renderedFrames) : 0u, 0u);
    });
    Bind(state, "Game_CurrentSystemTime",
         [] { return AnswerHere("Game_CurrentSystemTime", GetSeconds(), 0.0f); });
    Bind(state, "Game_QuitApp", [] {
        if (AnswerHere("Game_QuitApp", true, false))
        {
            QuitProgram();
        }
    });
    BindMatch(state, "Game_SetTutorialMode", WithInterface([](MatchUI& ui) { ui.SetTutorialMode(true); }));
    BindMatch(state, "Game_ShowPauseMenu", WithInterface([](MatchUI& ui) { ui.ShowPauseMenu(); }));
    BindMatch(state, "Game_LockRandom", [](GameObj&, World& world) { world.GetSimManager().LockRandom(); });
    BindMatch(state, "Game_UnLockRandom",
              [](GameObj&, World& world) { world.GetSimManager().UnLockRandom(); });
    Bind(state, "Game_UploadPlayerConfigToLobby", [] {});
    Bind(state, "Game_DownloadPlayerConfigFromLobby", [] {});
    Bind(state, "Game_IsDataTransferActive", [] { return false; });
    Bind(state, "Game_IsRTM", [] { return GameAppData::Get() && GameAppData::Get()->releaseBuild; });
    BindMatch(state, "Game_ShowNextSandmap",
              [](GameObj& match, bool on) { match.GetEnd().showNextSandmap = on; });
    return true;
}
