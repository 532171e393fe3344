#include "app/GameApp.h"
#include "app/MainLoop.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/scripted/ScriptedFrontEnd2.h"
#include "frontend/lobby/LobbyForms.h"
#include "frontend/menus/MenuForms.h"
#include "frontend/online/OnlineForms.h"
#include "frontend/online/automatch/AutomatchForms.h"
#include "frontend/online/chat/ChatForms.h"
#include "frontend/panels/OnlineChatHandler.h"
#include "gameui/GameUI.h"
#include "gamevis/MatchEffects.h"
#include "gamevis/MatchPicture.h"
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
    MatchPicture::Register();
    MatchEffects::Register();
    GameObjChat::Register(OnlineChatHandler::RunCommandInMatch);
    GameLua::RegisterLibraries();

    auto menus = std::make_unique<UIFrontEndFactory>();
    RegisterAutomatchForms(menus->GetForms());
    RegisterLobbyForms(menus->GetForms());
    RegisterMenuForms(menus->GetForms());
    RegisterOnlineForms(menus->GetForms());
    RegisterChatForms(menus->GetForms());

    GameApp application;
    application.SetFrontEnds(std::move(menus), std::make_unique<ScriptedFrontEnd2Factory>());
    return RunApplicationGuarded();
}
