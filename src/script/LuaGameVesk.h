#pragma once

#include "script/ScriptLibrary.h"

/// The library "game_vesk": what missions need of the game around them.
///
///   Vesk_PlayNIS(name), Vesk_PlayNISEx(name, flag)   a cinematic; an event waits for its end, and the HUD
///                                                    may ask for the flag
///   Vesk_PlayNIS2(name, next)                        and another one right after it
///   Vesk_AwardMedal(medal), Vesk_PlayerHasMedal(medal)     in the current mission of the campaign
///   Vesk_GetMedalImage(medal, isAwarded), Vesk_GetMedalName(medal)
///   TutorialMenu_SetButtonInfo(section, isEnabled, text, help, tick, onPressed)   sections 1 to 6
///   TutorialMenu_EnableResumeButton(on)
///   Vesk_DebugConsoleExecute(command)                for developers
///   Vesk_SetSimRate(rate)                            does nothing, but for the option "replayvalidation"
///   Vesk_Autosave(title)                             does nothing
class LuaGameVesk final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    void BindMedals(LuaConfig& state);
};
