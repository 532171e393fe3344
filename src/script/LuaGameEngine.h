#pragma once

#include "script/ScriptLibrary.h"

/// The library "GameEngine": looks into how the world is drawn.
///
///   VIS_Wireframe(), VIS_Overdraw(), VIS_TeamColour(), VIS_OccCullToggleOBB()
///   SS_Interval(milliseconds), SS_Individual(on)           of screenshots in tiles
///   LAO_Dump(), LAO_ForceRefresh()                         shades on the ground
///   Cull_SetAggressive(on), Cull_ToggleAggressive()        what is small in the distance goes earlier
///   scene_togglestatgraph()                                time of each scene
///   thread_enablefork(on)
///   shrubs_detail_toggle(["low" or "high"])
///   sp_dumpresources(name [, kinds]), texture_statsdump()  "*" and "?" count in names
///   reload_property_group(name)                            of units, weapons and so on; not in shared
///   matches
///
/// Effects:
///   fx_toggle(), fx_refresh()                              off and on; loads their files anew
///   fx_logenable([on]), fx_dump(), fx_dumpTextures()       counts them by type; writes into the log folder
///   fx_usedebugshader(on)                                  shows how many layers they draw
///
/// Models:
///   os_togglerender()                                      scars
///   os_togglegc(), os_togglegcnotification()               freeing the scars of what is not seen
///   os_toggledebugspheres(), os_toggledebuglines()         where they fell; needs "-ObjectScarDebug"
///   os_cleardebug(), ee_bigheadmode()
///
/// Shadows and reflections; each toggles when it gets no argument:
///   shadowmap_toggle(), shadowmap_toggle_pcf([on]), shadowmap_resolution(pixels), shadowmap_display([on])
///   shadowmap_display_position(x, y), shadowmap_display_size(share)      in shares of the screen
///   shadowmap_toggle_distance_override([on]), shadowmap_set_distance_override(start, end)
///   water_reflection_enable([on]), water_reflection_toggle(), water_reflection_change_mode([1 or 2])
///   water_reflection_display([on]), ..._display_position(x, y), ..._display_size(share)
/// Their other commands only say what they were given.
class LuaGameEngine final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;

private:
    void BindView(LuaConfig& state);
    void BindResources(LuaConfig& state);
    void BindModels(LuaConfig& state);
    void BindShadows(LuaConfig& state);
    void BindReflections(LuaConfig& state);
    void BindEffects(LuaConfig& state);
};
