#include "script/Libraries.h"

#include "script/LuaAppLib.h"
#include "script/LuaGameSetup.h"
#include "script/LuaLocalizer.h"

void GameLua::RegisterLibraries()
{
    LuaAppLib::Register();
    static LuaGameSetup setup;
    static LuaLocalizer localizer;
    LuaLibMan::AddLibrary("game_setup", &setup);
    LuaLibMan::AddLibrary("localizer", &localizer);
}
