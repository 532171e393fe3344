#include "script/LuaDirtLib.h"

#include "terrain/DebugSwitches.h"
#include "terrain/TerrainStatistics.h"

bool LuaDirtLib::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    bind("dirt_debugtoggle", [](const char* name) { Dirt::DebugSwitches::ToggleSwitch(name); });
    bind("dirt_debugset", [](const char* name, bool on) { Dirt::DebugSwitches::SetSwitch(name, on); });
    bind("dirt_showstats", Dirt::TerrainStatistics::SetEnabled);
    return true;
}
