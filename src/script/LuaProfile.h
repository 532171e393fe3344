#pragma once

#include "script/ScriptLibrary.h"

/// The library "ShaderStats", for developers: which shaders draw how much, as a table on the screen.
///
///   ShaderStats_Enable(), ShaderStats_Disable(), ShaderStats_Toggle()
///   ShaderStats_SetUpdateTime(seconds)
///   ShaderStats_SortPixelCount(), ShaderStats_SortShaderNames()
///   ShaderStats_DumpToLogFile()                       log:shaderstats.csv
class LuaProfile final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
