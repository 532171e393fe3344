#pragma once

#include <string>

#include "script/ScriptLibrary.h"

/// The library "game_setup": how the program was started, and which players are on one team.
///
///   Game_SetPlayerTeam(player, team)            players are counted from 1
///   Misc_IsCommandLineOptionSet(option)         with or without its dashes
///   Misc_GetCommandLineString(option)           an error when it isn't set
///   Misc_IsDevMode()
class LuaGameSetup final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    const char* GetCommandLineString(const char* option);

    std::string mOptionText; // the last answer
};
