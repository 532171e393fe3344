-- The commands that actions are made of, and their parameters. A command that is not here is refused.
-- Names and defaults count in the game; help and values are for those who write actions.
-- "%name" as a value means: what the object that runs the action says at that moment.

CommandBPDatabase = {
    -- what an object knows about itself
    {name = "triggerevent", help = "fires an event of the object", parameters = {
        {name = "Event", help = "name"},
    }},
    {name = "setstate", help = "puts a state machine into a state", parameters = {
        {name = "StateMachine", help = "name"},
        {name = "State", help = "name"},
    }},
    {name = "setvariable", help = "sets a variable", parameters = {
        {name = "Variable", help = "name"},
        {name = "Value", help = "number", default = "0"},
    }},
    {name = "setrandomvariable", help = "sets a variable to any value of a range", parameters = {
        {name = "Variable", help = "name"},
        {name = "Min", help = "number", default = "0"},
        {name = "Max", help = "number", default = "1"},
    }},
    {name = "addtovariable", help = "changes a variable", parameters = {
        {name = "Variable", help = "name"},
        {name = "Value", help = "number to add", default = "0"},
    }},

    -- markers and actions
    {name = "marker_remember", help = "gives a marker a second name", parameters = {
        {name = "remember", help = "the new name"},
        {name = "marker", help = "marker of the object"},
    }},
    {name = "dynamic_marker", help = "makes a marker where the event happened", parameters = {
        {name = "name", help = "its name", default = "dynamic"},
        {name = "intersect", help = "move it onto the surface", default = "false", values = {"true", "false"}},
        {name = "parent", help = "bone that carries it"},
    }},
    {name = "action_call", help = "starts another action", parameters = {
        {name = "ActionName", help = "name"},
    }},
    {name = "action_delaycall", help = "starts another action later", parameters = {
        {name = "ActionName", help = "name"},
        {name = "DelaySeconds", help = "seconds", default = "0"},
    }},

    -- sounds and effects
    {name = "sound_attach", help = "plays a sound that follows a marker", parameters = {
        {name = "patch", help = "sound", value_browsepath = "Data:Sound"},
        {name = "marker", help = "marker of the object"},
    }},
    {name = "fx_attach", help = "an effect that follows the object", parameters = {
        {name = "fx", help = "effect file", value_browsepath = "Data:art\\fx"},
        {name = "position", help = "where it is", default = "self", values = {"self", "other", "intersect_self", "intersect_other", "between"}},
        {name = "orientation", help = "where it points", default = "self", values = {"self", "other", "toward_self", "toward_other", "forward", "backward", "up", "down", "left", "right", "up_local", "down_local", "left_local", "right_local"}},
        {name = "length", help = "number, or distance between the markers", default = "1", values = {"distance"}},
        {name = "scale", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "self_marker", help = "marker of the object"},
        {name = "other", help = "name of another object; empty: this one"},
        {name = "other_marker", help = "marker of the other object"},
        {name = "spawn_offscreen", help = "start it even where nobody looks", default = "false", values = {"true", "false"}},
        {name = "stop_with_marker", help = "end it with the action", default = "false", values = {"true", "false"}},
    }},
    {name = "fx_orphan", help = "an effect that stays where it began", parameters = {
        {name = "fx", help = "effect file", value_browsepath = "Data:art\\fx"},
        {name = "position", help = "where it is", default = "self", values = {"self", "other", "intersect_self", "intersect_other", "between"}},
        {name = "orientation", help = "where it points", default = "self", values = {"self", "other", "toward_self", "toward_other", "forward", "backward", "up", "down", "left", "right", "up_local", "down_local", "left_local", "right_local"}},
        {name = "length", help = "number, or distance between the markers", default = "1", values = {"distance"}},
        {name = "scale", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "self_marker", help = "marker of the object"},
        {name = "other", help = "name of another object; empty: this one"},
        {name = "other_marker", help = "marker of the other object"},
        {name = "spawn_offscreen", help = "start it even where nobody looks", default = "false", values = {"true", "false"}},
        {name = "stop_with_marker", help = "end it with the action", default = "false", values = {"true", "false"}},
    }},
    {name = "fx_inherit", help = "an effect that follows the object and ends with the action", parameters = {
        {name = "fx", help = "effect file", value_browsepath = "Data:art\\fx"},
        {name = "position", help = "where it is", default = "self", values = {"self", "other", "intersect_self", "intersect_other", "between"}},
        {name = "orientation", help = "where it points", default = "self", values = {"self", "other", "toward_self", "toward_other", "forward", "backward", "up", "down", "left", "right", "up_local", "down_local", "left_local", "right_local"}},
        {name = "length", help = "number, or distance between the markers", default = "1", values = {"distance"}},
        {name = "scale", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "self_marker", help = "marker of the object"},
        {name = "other", help = "name of another object; empty: this one"},
        {name = "other_marker", help = "marker of the other object"},
        {name = "spawn_offscreen", help = "start it even where nobody looks", default = "false", values = {"true", "false"}},
        {name = "stop_with_marker", help = "end it with the action", default = "false", values = {"true", "false"}},
    }},
    {name = "camshake", help = "shakes the camera", parameters = {
        {name = "strength", help = "metres", default = "0.1"},
        {name = "duration", help = "seconds", default = "0.3"},
    }},

    -- marks on the ground
    {name = "splat_attach", help = "paint on the ground that follows the object", parameters = {
        {name = "image", help = "texture"},
        {name = "duration", help = "seconds, 0 for ever", default = "0"},
        {name = "size", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "size delta", help = "random extra size", default = "0"},
        {name = "position", help = "marker under which it lies"},
        {name = "orientation", help = "marker that turns it"},
        {name = "rotation", help = "degrees", default = "0"},
        {name = "rotation delta", help = "random extra degrees", default = "0"},
        {name = "random rotation", help = "turn it any way", default = "no", values = {"yes", "no"}},
        {name = "random flip", help = "mirror it at random", default = "no", values = {"yes", "no"}},
    }},
    {name = "splat_orphan", help = "paint that stays", parameters = {
        {name = "image", help = "texture"},
        {name = "duration", help = "seconds, 0 for ever", default = "0"},
        {name = "size", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "size delta", help = "random extra size", default = "0"},
        {name = "position", help = "marker under which it lies"},
        {name = "orientation", help = "marker that turns it"},
        {name = "rotation", help = "degrees", default = "0"},
        {name = "rotation delta", help = "random extra degrees", default = "0"},
        {name = "random rotation", help = "turn it any way", default = "no", values = {"yes", "no"}},
        {name = "random flip", help = "mirror it at random", default = "no", values = {"yes", "no"}},
    }},
    {name = "decal_attach", help = "a picture on the ground that follows the object", parameters = {
        {name = "decal", help = "texture"},
        {name = "duration", help = "seconds, 0 for ever", default = "0"},
        {name = "size", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "size delta", help = "random extra size", default = "0"},
        {name = "position", help = "marker under which it lies"},
        {name = "orientation", help = "marker that turns it"},
        {name = "rotation", help = "degrees", default = "0"},
        {name = "rotation delta", help = "random extra degrees", default = "0"},
        {name = "random rotation", help = "turn it any way", default = "no", values = {"yes", "no"}},
        {name = "random flip", help = "mirror it at random", default = "no", values = {"yes", "no"}},
        {name = "width", help = "number, or that of size", default = "default", values = {"default"}},
        {name = "height", help = "number, or that of size", default = "default", values = {"default"}},
    }},
    {name = "decal_orphan", help = "a picture that stays", parameters = {
        {name = "decal", help = "texture"},
        {name = "duration", help = "seconds, 0 for ever", default = "0"},
        {name = "size", help = "number, or size of the object", default = "1", values = {"object"}},
        {name = "size delta", help = "random extra size", default = "0"},
        {name = "position", help = "marker under which it lies"},
        {name = "orientation", help = "marker that turns it"},
        {name = "rotation", help = "degrees", default = "0"},
        {name = "rotation delta", help = "random extra degrees", default = "0"},
        {name = "random rotation", help = "turn it any way", default = "no", values = {"yes", "no"}},
        {name = "random flip", help = "mirror it at random", default = "no", values = {"yes", "no"}},
        {name = "width", help = "number, or that of size", default = "default", values = {"default"}},
        {name = "height", help = "number, or that of size", default = "default", values = {"default"}},
    }},

    -- looks
    {name = "set_team_colour", help = "paints the object in the colour of a player", parameters = {
        {name = "player id", help = "number of the player", default = "0"},
        {name = "red", help = "0 to 255", default = "255"},
        {name = "green", help = "0 to 255", default = "255"},
        {name = "blue", help = "0 to 255", default = "255"},
        {name = "alpha", help = "0 to 255", default = "255"},
    }},
    {name = "restore_team_colour", help = "back to the colours before"},
    {name = "texture_selector", help = "changes textures; what is empty stays", parameters = {
        {name = "diffuseTex", help = "texture"},
        {name = "normalMap", help = "texture"},
        {name = "teamTex", help = "texture"},
        {name = "occlusionTex", help = "texture"},
        {name = "glossTex", help = "texture"},
        {name = "specularTex", help = "texture"},
    }},
    {name = "restore_texture_selector", help = "back to the textures before"},
    {name = "restore_specific_texture_selector", help = "one texture back", parameters = {
        {name = "slot", help = "which one", values = {"diffuseTex", "normalMap", "teamTex", "occlusionTex", "glossTex", "specularTex"}},
    }},
    {name = "OS_CreateLocalScar", help = "a scar on the object", parameters = {
        {name = "marker", help = "marker that was hit"},
        {name = "scale", help = "size", default = "1"},
        {name = "scar", help = "kind of scar", default = "default_scar"},
        {name = "projCalcRadius", help = "radius in which the surface gives the direction", default = "1"},
        {name = "backfaceThreashold", help = "how far a surface may turn away", default = "0"},
        {name = "randRotation", help = "turn it at random", default = "false", values = {"true", "false"}},
        {name = "randUFlip", help = "mirror it at random", default = "false", values = {"true", "false"}},
        {name = "randVFlip", help = "mirror it at random", default = "false", values = {"true", "false"}},
        {name = "projBackfaceThreashold", help = "how far a surface may turn away from the direction", default = "0"},
    }},
    {name = "OS_CreateAreaScar", help = "scars on everything around a marker", parameters = {
        {name = "marker", help = "marker that was hit"},
        {name = "radiusMin", help = "smallest radius in metres", default = "1"},
        {name = "scar", help = "kind of scar", default = "default_scar"},
        {name = "projCalcRadius", help = "radius in which the surface gives the direction", default = "1"},
        {name = "backfaceThreashold", help = "how far a surface may turn away", default = "0"},
        {name = "randRotation", help = "turn it at random", default = "false", values = {"true", "false"}},
        {name = "randUFlip", help = "mirror it at random", default = "false", values = {"true", "false"}},
        {name = "randVFlip", help = "mirror it at random", default = "false", values = {"true", "false"}},
        {name = "radiusMax", help = "largest radius in metres", default = "1"},
        {name = "projBackfaceThreashold", help = "how far a surface may turn away from the direction", default = "0"},
    }},
    {name = "OS_ClearScars", help = "heals all scars"},
    {name = "set_unit_occlusion", help = "how the object shows behind others", parameters = {
        {name = "mode", help = "whose it is", default = "off", values = {"self", "ally", "enemy", "environment", "off"}},
    }},
    {name = "remove_unit_occlusion", help = "shows it like everything else"},
    {name = "animator_highlight", help = "lights the object up", parameters = {
        {name = "enable", help = "on or off", default = "on", values = {"on", "off"}},
        {name = "diffuse R", help = "0 to 255", default = "255"},
        {name = "diffuse G", help = "0 to 255", default = "255"},
        {name = "diffuse B", help = "0 to 255", default = "255"},
        {name = "specular R", help = "0 to 255", default = "255"},
        {name = "specular G", help = "0 to 255", default = "255"},
        {name = "specular B", help = "0 to 255", default = "255"},
    }},
    {name = "animator_camouflage", help = "covers the object", parameters = {
        {name = "enable", help = "on or off", default = "true", values = {"true", "false"}},
    }},
    {name = "HVN_FOW_Reveal", help = "shows the object in the fog of war while the action runs"},

    -- movement
    {name = "animator_attach", help = "joins the object to another one", parameters = {
        {name = "self_marker", help = "marker of the object"},
        {name = "target", help = "name of the other object"},
        {name = "target_marker", help = "marker of the other object"},
    }},
    {name = "animator_detach", help = "lets it go"},
    {name = "animator_interpolatefrom", help = "lets the object come from a marker of another one", parameters = {
        {name = "duration", help = "seconds", default = "0"},
        {name = "self_marker", help = "marker of the object"},
        {name = "target", help = "name of the other object"},
        {name = "target_marker", help = "marker of the other object"},
    }},
    {name = "animator_set_orphan_on_death", help = "what dies leaves its picture behind"},
    {name = "animator_forceupdate", help = "moves the object on even where nobody looks", parameters = {
        {name = "enable", help = "on or off", default = "true", values = {"true", "false"}},
    }},
    {name = "animator_cull_area_override_attach", help = "how small the object may get before it is left out", parameters = {
        {name = "cullAreaScale", help = "factor", default = "1"},
    }},
    {name = "animator_cull_area_override_detach", help = "as the object has it"},
    {name = "skeleton_attach", help = "moves with the skeleton of another object", parameters = {
        {name = "skeleton_attach_Target", help = "name of the other object"},
        {name = "skeleton_attach_Bone", help = "bone"},
        {name = "skeleton_attach_Prefix", help = "which of its lists of bones"},
    }},
    {name = "skeleton_detach", help = "moves by itself again"},
    {name = "vehiclephysics_toggle", help = "springs on or off", parameters = {
        {name = "enable", help = "on or off", default = "true", values = {"true", "false"}},
    }},
    {name = "vehiclephysics_recoil", help = "throws the vehicle back", parameters = {
        {name = "marker", help = "muzzle"},
        {name = "strength", help = "strength", default = "1"},
    }},
    {name = "vehiclephysics_set_accel_factor", help = "how far the vehicle nods when it drives off", parameters = {
        {name = "acceleration_factor", help = "factor", default = "1"},
    }},

    -- buildings that break
    {name = "panel_set_destruction_state", help = "breaks a panel", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "accessoryCritical", help = "damage of what hangs on it", default = "0"},
        {name = "variation", help = "which wreck", default = "0"},
        {name = "damaged", help = "1: broken", default = "0"},
        {name = "northDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "eastDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "westDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "northWestDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "northEastDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southWestDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southEastDamaged", help = "1: the neighbour is broken", default = "0"},
    }},
    {name = "damage_building", help = "breaks a panel", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "accessoryCritical", help = "damage of what hangs on it", default = "0"},
        {name = "variation", help = "which wreck", default = "0"},
        {name = "damaged", help = "1: broken", default = "0"},
        {name = "northDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "eastDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "westDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "northWestDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "northEastDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southWestDamaged", help = "1: the neighbour is broken", default = "0"},
        {name = "southEastDamaged", help = "1: the neighbour is broken", default = "0"},
    }},
    {name = "panel_set_accessory_variable", help = "sets a variable of what hangs on a panel", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "variable", help = "name"},
        {name = "value", help = "number", default = "0"},
    }},
    {name = "panel_set_accessory_state", help = "sets a state of what hangs on a panel", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "stateMachine", help = "name"},
        {name = "state", help = "name"},
    }},
    {name = "panel_accessory_event", help = "fires an event of what hangs on a panel", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "event", help = "name"},
    }},

    -- bodies that fall
    {name = "physics_orphan", help = "a part falls off", parameters = {
        {name = "rigName", help = "part of the body"},
        {name = "actionTriggered", help = "action that the part starts"},
    }},
    {name = "physics_rig_orphan_no_add", help = "a part that lies in the world already falls off", parameters = {
        {name = "rigName", help = "part of the body"},
        {name = "actionTriggered", help = "action that the part starts"},
    }},
    {name = "physics_orphans_sink", help = "what has fallen off sinks into the ground", parameters = {
        {name = "seconds", help = "seconds until it is gone", default = "3"},
    }},
    {name = "physics_rig_transition", help = "changes to other bodies", parameters = {
        {name = "rigName", help = "part of the body"},
    }},
    {name = "physics_rig_add", help = "adds bodies", parameters = {
        {name = "rigName", help = "part of the body"},
    }},
    {name = "physics_rig_subtract", help = "takes bodies away", parameters = {
        {name = "rigName", help = "part of the body"},
    }},
    {name = "physics_sphere_explosion", help = "pushes everything away from a point", parameters = {
        {name = "center", help = "x, y, z", default = "0, 0, 0"},
        {name = "radius", help = "metres", default = "1"},
        {name = "innerMagnitude", help = "strength in the middle", default = "0"},
        {name = "outerMagnitude", help = "strength at the rim", default = "0"},
    }},
    {name = "physics_sphere_explosion_marker", help = "pushes everything away from a marker", parameters = {
        {name = "centerMarker", help = "marker of the object"},
        {name = "radius", help = "metres", default = "1"},
        {name = "innerMagnitude", help = "strength in the middle", default = "0"},
        {name = "outerMagnitude", help = "strength at the rim", default = "0"},
    }},
    {name = "physics_cube_explosion_marker", help = "pushes everything in a box", parameters = {
        {name = "fromMarker", help = "corner"},
        {name = "toMarker", help = "opposite corner"},
        {name = "impulseFromX", help = "strength", default = "0"},
        {name = "impulseFromY", help = "strength", default = "0"},
        {name = "impulseFromZ", help = "strength", default = "0"},
        {name = "impulseToX", help = "strength", default = "0"},
        {name = "impulseToY", help = "strength", default = "0"},
        {name = "impulseToZ", help = "strength", default = "0"},
    }},
    {name = "physics_set_building_panel_state", help = "takes the bodies of a panel away", parameters = {
        {name = "panelID", help = "panel of the building"},
        {name = "damaged", help = "1: broken", default = "1"},
    }},
    {name = "physics_building_collapse", help = "takes all bodies of a building away"},
}
