#pragma once

#include "script/ScriptLibrary.h"

/// The library "Dirt", for developers: the ground. docs/ground.md lists its functions.
class LuaDirtLib final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    void BindSwitches(LuaConfig& state);
    void BindSettings(LuaConfig& state);
    void BindPainting(LuaConfig& state);
    void BindCover(LuaConfig& state);
};
