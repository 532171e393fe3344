#include "script/Libraries.h"

#include "script/LLGameObj_Game.h"
#include "script/LuaCameraLib.h"
#include "script/LuaDirtLib.h"
#include "script/LuaGame.h"
#include "script/LuaGameEngine.h"
#include "script/LuaGameMisc.h"
#include "script/LuaGameNIS.h"
#include "script/LuaGameSetup.h"
#include "script/LuaGameVesk.h"
#include "script/LuaLibraryApp.h"
#include "script/LuaLocalizer.h"
#include "script/LuaProfile.h"
#include "script/LuaSimVis.h"
#include "script/LuaSound.h"

namespace
{
template<class Library> void Add(const char* name)
{
    static Library library;
    LuaLibMan::AddLibrary(name, &library);
}

bool AddAll()
{
    LuaLibraryApp::Register();
    Add<LLGameObj_Game>("gameobj_game");
    Add<LuaGame>("game");
    Add<LuaGameEngine>("GameEngine");
    Add<LuaGameMisc>("game_misc");
    Add<LuaGameNISLib>("GameNIS");
    Add<LuaGameVesk>("game_vesk");
    Add<LuaGameSetup>("game_setup");
    Add<LuaLocalizer>("localizer");
    Add<LuaProfile>("ShaderStats");
    Add<LuaSound>("Sound");
    Add<LuaCameraLib>("luacameralib");
    Add<LuaSimVis>("SimVis");
    Add<LuaDirtLib>("Dirt");
    return true;
}
}

void GameLua::RegisterLibraries()
{
    static const bool once = AddAll();
    (void)once;
}
