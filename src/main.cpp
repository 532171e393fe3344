#include "app/GameApp.h"
#include "app/MainLoop.h"
#include "frontend/Menus.h"
#include "frontend/core/scripted/ScriptedFrontEnd2.h"
#include "frontend/panels/OnlineChatHandler.h"
#include "gameui/GameUI.h"
#include "gamevis/MatchEffects.h"
#include "gamevis/MatchVisuals.h"
#include "kits/fault/Crash.h"
#include "kits/pack/ModInterface.h"
#include "match/peers/GameObjChat.h"
#include "mods/halvorn/Library.h"
#include "script/Libraries.h"
#include "terrain/TerrainIO.h"

int main()
{
    MiniDmpSender sender("Ostra", "Hvn", "0.0.0.0", nullptr, 0);
    dbSetSender(&sender);
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
    Dirt::TerrainIO::Register();
    GameUI::Register();
    MatchVisuals::Register();
    MatchEffects::Register();
    GameObjChat::Register(OnlineChatHandler::RunCommandInMatch);
    GameLua::RegisterLibraries();

    GameApp application;
    application.SetFrontEnds(CreateMenusFactory(), std::make_unique<ScriptedFrontEnd2Factory>());
    return RunApplicationGuarded();
}
