#pragma once

#include "script/ScriptLibrary.h"

/// The library "gameobj_game": the running match for the console.
///
///   save(name)                              gives what loadsavegame_sp and _mp take; "": it failed
///   abortgame()                             back to the menus
///   getlocalplayer(), listplayers()
///   getgametype(), getmapname()             the types are GT_SINGLEPLAYER_CAMPAIGN and so on
///   RulesProfiler_Enable(on), _Activate(on), _IsActive(), _ScrollUp(lines), _ScrollDown(lines)
///
/// For developers:
///   setsimrate(rate), getsimrate()          frames a second
///   setsimframecap(frames), setsimpause()   the latter goes on again, too
///   switchplayer(id)                        changes places with a computer player
///   Vesk_Reload(), Vesk_DoFile(path), Vesk_DoString(code)
///                                           in the mission's own state; not in matches that other machines
///                                           simulate, or that are recorded
///   net_say(text), net_kickout(name), SimSpeedControllerParameters(...)
class LLGameObj_Game final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
    bool UnregisterFunctions(LuaConfig& state) override;

private:
    void BindDeveloperFunctions(LuaConfig& state);
};
