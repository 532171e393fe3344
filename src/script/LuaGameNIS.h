#pragma once

#include "script/ScriptLibrary.h"

/// The library "GameNIS": the cinematics of a match. In a match without visuals it does nothing.
///
///   nis_load(name)                       "data:scenarios/NAME.nis"; stops the one that plays
///   nis_play(name)                       one that is loaded
///   nis_playambient(name)                the HUD stays, and it can't be skipped
///   nis_play2(first, second)
///   nis_pause(), nis_stop(), nis_skip()
///   nis_settime(seconds)                 goes on from there, also after nis_pause
///   nis_enableselection(), nis_disableselection()
///   nis_usegamecamera(on)                the player keeps his camera
///   nis_debugdisplay(on)
///   nis_setintransitiontime(seconds), nis_setouttransitiontime(seconds)
///   nis_setouttransitionnis(name)        the next one ends on the first camera of this one
///   nis_enablesimulation(on)             off: the world stands still until a cinematic ends
class LuaGameNISLib final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
