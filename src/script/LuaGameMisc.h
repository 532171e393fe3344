#pragma once

#include <string>

#include "script/ScriptLibrary.h"

/// The library "game_misc": further services for missions.
///
///   Misc_DetectMouseInput(), Misc_DetectKeyboardInput()    within the last second
///   Misc_AIControlLocalPlayer()                            a computer player takes over
///   Misc_AbortToFE()                                       back to the menus
///   Misc_EnablePerformanceTest(on)                         measures second by second
///   Misc_IsPosOnScreen(place), and for developers Misc_GetCameraPos()
///   Game_GetSPDifficulty()                                 GD_EASY, GD_NORMAL, GD_HARD, GD_EXPERT
///   PlayerProfile_GetVar(key), PlayerProfile_SetVar(key, value)   texts that outlast the match
class LuaGameMisc final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    const char* GetProfileVariable(const char* key);

    std::string mVariable; // the last answer
};
