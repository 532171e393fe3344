#pragma once

#include "kits/script/LuaBinding.h"

/// What the game's libraries have in common.
///
/// A function that finds nothing to work on, because no match runs, says so where the script prints, and does
/// nothing. An argument that can't be meant raises an error, which ends the script.
class ScriptLibrary : public LuaLibrary
{
protected:
    template<class Function> void Bind(LuaConfig& state, const char* name, Function function)
    {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    }
};
