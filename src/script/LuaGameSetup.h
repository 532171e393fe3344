#pragma once

#include <string>

#include "script/ScriptLibrary.h"

/// The library "game_setup": how the program was started, and who plays with whom.
class LuaGameSetup final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    const char* GetCommandLineString(const char* option);

    std::string mOptionText; // the last answer
};
