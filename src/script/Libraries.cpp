#include "script/Libraries.h"

#include "script/LuaAppLib.h"
#include "script/LuaGame.h"
#include "script/LuaGameMisc.h"
#include "script/LuaGameObjLib.h"
#include "script/LuaGameSetup.h"
#include "script/LuaGameVesk.h"
#include "script/LuaLocalizer.h"

void GameLua::RegisterLibraries()
{
    LuaAppLib::Register();

    static LuaGameObjLib match;
    static LuaGame game;
    static LuaGameMisc misc;
    static LuaGameVesk missions;
    static LuaGameSetup setup;
    static LuaLocalizer localizer;
    LuaLibMan::AddLibrary("gameobj_game", &match);
    LuaLibMan::AddLibrary("game", &game);
    LuaLibMan::AddLibrary("game_misc", &misc);
    LuaLibMan::AddLibrary("game_vesk", &missions);
    LuaLibMan::AddLibrary("game_setup", &setup);
    LuaLibMan::AddLibrary("localizer", &localizer);
}
