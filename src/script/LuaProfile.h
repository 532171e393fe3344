#pragma once

#include "kits/script/LuaBinding.h"

/// The library "ShaderStats", for developers: which shaders draw how much, as a table on the screen.
///
///   ShaderStats_Enable(), ShaderStats_Disable(), ShaderStats_Toggle()
///   ShaderStats_SetUpdateTime(seconds)
///   ShaderStats_SortPixelCount(), ShaderStats_SortShaderNames()
///   ShaderStats_DumpToLogFile()                       log:shaderstats.csv
class LuaProfile final : public LuaLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
