#pragma once

#include "kits/script/LuaBinding.h"

/// The library "Dirt", for developers: the ground.
///
///   dirt_debugset(switch, on), dirt_debugtoggle(switch)
///       norender, nochunks, wireframe, wireframeoverlay, overdraw, greenscreen, blackscreen, nowater,
///       waterwireframe
///   dirt_showstats(on)                            what it costs, in the statistics graph
class LuaDirtLib final : public LuaLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
