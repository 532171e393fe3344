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

MatchUI* FindInterface(GameObj& match)
{
    return match.GetUI();
}

DLLGuiInterface* FindHud(GameObj&)
{
    return ModInterface::i() ? ModInterface::i()->GuiInterface() : nullptr;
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
    Bind(state, "Game_EnableInput", IfThere(FindInterface, [](MatchUI& ui, bool on) { ui.BlockInput(!on); }));
    Bind(state, "Game_ShowSystemMessage",
         IfThere(FindHud, [](DLLGuiInterface& hud, LocString text) { hud.ShowMessage(text.c_str()); }));
    Bind(state, "Game_HideSystemMessage",
         IfThere(FindHud, [](DLLGuiInterface& hud, LocString text) { hud.HideMessage(text.c_str()); }));
    Bind(state, "Game_ScreenFade", FadeScreen);
    BindLocal(state, "Game_GetRenderFrameCount", 0u, [] {
        const GameAppData* app = GameAppData::Get();
        return app ? unsigned(app->renderedFrames) : 0u;
    });
    BindLocal(state, "Game_CurrentSystemTime", 0.0f, GetSeconds);
    Bind(state, "Game_QuitApp", [] {
        if (MayKnow("Game_QuitApp"))
        {
            QuitProgram();
        }
    });
    Bind(state, "Game_SetTutorialMode",
         IfThere(FindInterface, [](MatchUI& ui) { ui.SetTutorialMode(true); }));
    Bind(state, "Game_ShowPauseMenu", IfThere(FindInterface, [](MatchUI& ui) { ui.ShowPauseMenu(); }));
    Bind(state, "Game_LockRandom", [](GameObj&, World& world) { world.GetSimManager().LockRandom(); });
    Bind(state, "Game_UnLockRandom", [](GameObj&, World& world) { world.GetSimManager().UnLockRandom(); });
    Bind(state, "Game_UploadPlayerConfigToLobby", [] {});
    Bind(state, "Game_DownloadPlayerConfigFromLobby", [] {});
    BindShared(state, "Game_IsDataTransferActive", [] { return false; });
    BindShared(state, "Game_IsRTM", [] { return GameAppData::Get() && GameAppData::Get()->releaseBuild; });
    Bind(state, "Game_ShowNextSandmap", [](GameObj& match, bool on) { match.GetEnd().showNextSandmap = on; });
    return true;
}
