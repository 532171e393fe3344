#include "script/LuaProfile.h"

#include "scene/ShaderStats.h"

namespace
{
void Enable(ShaderStats& stats, bool on)
{
    if (!on)
    {
        stats.Clear();
    }
    stats.enabled = on;
}
}

bool LuaProfile::RegisterFunctions(LuaConfig& state)
{
    // Whatever changes is seen at once.
    const auto bind = [&](const char* name, void (*change)(ShaderStats&)) {
        Bind(state, name, [change] {
            change(ShaderStats::Instance());
            ShaderStats::Instance().timeLeft = 0;
        });
    };
    bind("ShaderStats_Enable", [](ShaderStats& stats) { Enable(stats, true); });
    bind("ShaderStats_Disable", [](ShaderStats& stats) { Enable(stats, false); });
    bind("ShaderStats_Toggle", [](ShaderStats& stats) { Enable(stats, !stats.enabled); });
    Bind(state, "ShaderStats_SetUpdateTime", [](float seconds) {
        ShaderStats& stats = ShaderStats::Instance();
        stats.interval = stats.timeLeft = seconds > 0 ? seconds : 0;
    });
    bind("ShaderStats_SortPixelCount", [](ShaderStats& stats) { stats.sortMode = 1; });
    bind("ShaderStats_SortShaderNames", [](ShaderStats& stats) { stats.sortMode = 0; });
    bind("ShaderStats_DumpToLogFile", [](ShaderStats& stats) { stats.dumpRequest = true; });
    return true;
}
