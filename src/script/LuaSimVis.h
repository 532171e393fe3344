#pragma once

#include "script/ScriptLibrary.h"

/// The library "SimVis", for developers: everything that can be seen of a match.
///
///   viz_dumpobjectlist()                          how many there are of each, into log:VizObjects.csv
///   viz_dumpfxobjectlist()                        the same for effects, into log:fxvizobjects.csv
///   viz_enable_cullspherefx(on)                   the boxes around effects
///   viz_toggle_objectslod()                       whether what is far away looks simpler
///   viewmultithread_enable()                      whether several processors move the objects; turned over
///   viz_toggle_cullsphere()                       the spheres around objects, as far as the next one allows
///   viz_enable_cullsphereobject(on)
///   vehicle_debug()                               hulls and springs
///   terrain_animator_debug()                      the actions that run on the ground
///   dump_materials()                              into log:Materials.txt
///   phy_visual_world_snapshot(file)               saves the physics world
///   phy_visual_get_system_spec()                  the limits of the physics, into the log
///   phy_set_num_threads(count)                    for the physics
///   set_animator_log_data(entity, on)             marks its visual, for a debugger; 1 without an entity
class LuaSimVis final : public ScriptLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
