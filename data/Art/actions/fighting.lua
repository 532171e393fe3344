-- Shots, hits and deaths; the blueprints of weapons and entities name them. See docs/effects.md.

local FLIGHT = 0.14 -- seconds from a shot to its hit, as long as tracer and shell take

local function sound(patch, marker, after)
    return { "sound_attach", patch = patch, marker = marker, after = after }
end

local function bang(after)
    return sound("weapons/blast", nil, after)
end

local function flash(fx, scale)
    return { "fx_attach", fx = fx, self_marker = "fx_muzzle", orientation = "toward_other", other = "impact",
             scale = scale }
end

-- From the muzzle to where the shot lands. It may fly into view from outside.
local function flight(fx)
    return { "fx_orphan", fx = fx, self_marker = "fx_muzzle", orientation = "toward_other", other = "impact",
             length = "distance", spawn_offscreen = true }
end

-- On the ground the marker counts for nothing: the action has a place.
local function upright(fx, marker, after, scale)
    return { "fx_orphan", fx = fx, self_marker = marker, orientation = "up", after = after, scale = scale }
end

local function burning(scale)
    return { "fx_attach", fx = "wreck_smoke", self_marker = "fx_smoke", orientation = "up", scale = scale,
             stop_with_marker = true, spawn_offscreen = true }
end

-- Throws what lies loose. It comes from below the ground, so that things fly up as well as away.
local function shove(radius, strength, after)
    return { "physics_sphere_explosion", center = "0, -2, 0", radius = radius, innerMagnitude = strength,
             outerMagnitude = strength / 8, after = after }
end

local function rig(name, after) return { "physics_rig_transition", rigName = name, after = after } end

-- Stays for the rest of the match, and turns the ground there to dirt.
local function scorch(size, marker, after)
    return { "splat_orphan", image = "dirt/scorch", size = size, ["size delta"] = size / 4, position = marker,
             ["random rotation"] = "yes", ["random flip"] = "yes", after = after }
end

local findHit = { "dynamic_marker", name = "hit", intersect = true }
local here = { "dynamic_marker", name = "hit" } -- the simulation knows where a building's panels are
local rattle = { "panel_accessory_event", panelID = "%panel", event = "Hit" }

local function falling(fx)
    return { { "dynamic_marker", name = "panel" }, upright(fx, "panel") }
end

-- A building stands until the dust is thick enough to hide its fall; the program waits as long.
local DUST = 0.35
local function collapse(...)
    return {
        scorch(20, "fx_body"),
        bang(), upright("explosion", "fx_body", nil, 1.9), upright("falling_house", "fx_body", nil, 1.5),
        { "camshake", strength = 0.35, duration = 0.8 },
        { "physics_building_collapse", after = DUST }, shove(15, 260, DUST), ...
    }
end

local actions = {
    rifle = { sound("weapons/rifle", "fx_muzzle"), flash("rifle_flash", 1.3), flight "tracer" },
    hit_rifle_armour = { findHit, upright("bullet_hit", "hit", FLIGHT) },
    hit_rifle_panel = { here, upright("bullet_hit", "hit", FLIGHT), rattle },
    impact_rifle = { upright("bullet_dirt", nil, FLIGHT) },
    impact_rifle_water = { upright("bullet_water", nil, FLIGHT) },

    cannon = {
        sound("weapons/cannon", "fx_muzzle"), flash("cannon_flash", 1.2), flight "shell",
        { "vehiclephysics_recoil", marker = "fx_muzzle", strength = -6 },
    },
    hit_cannon = { bang(FLIGHT), upright("blast", "foot_l", FLIGHT, 1.25), shove(8, 190, FLIGHT),
                   scorch(6.5, "foot_l", FLIGHT) },
    -- the same blast has him; this adds the way of the shell
    kill_cannon = {
        rig("posed", FLIGHT), rig("doll", FLIGHT), { "dynamic_marker", name = "push" },
        { "physics_sphere_explosion_marker", centerMarker = "push", radius = 2.5, innerMagnitude = 130,
          outerMagnitude = 40, after = FLIGHT },
    },
    hit_cannon_armour = {
        findHit, bang(FLIGHT), upright("shell_hit", "hit", FLIGHT, 1.2),
        { "OS_CreateLocalScar", marker = "hit", scar = "shell", scale = 0.75, projCalcRadius = 0.4,
          randRotation = true, after = FLIGHT },
        { "vehiclephysics_recoil", marker = "hit", strength = -4, after = FLIGHT },
    },
    hit_cannon_panel = { here, bang(FLIGHT), upright("shell_hit", "hit", FLIGHT, 1.2), rattle },
    impact_cannon = { bang(FLIGHT), upright("blast", nil, FLIGHT, 1.25), shove(8, 190, FLIGHT), scorch(7, nil, FLIGHT) },
    impact_cannon_water = { bang(FLIGHT), upright("splash", nil, FLIGHT, 1.25) },

    panel = { {
        "panel_set_destruction_state", panelID = "%panel", damaged = "%state", accessoryCritical = "%accessories",
        variation = "%variation", northDamaged = "%north", southDamaged = "%south", eastDamaged = "%east",
        westDamaged = "%west", northWestDamaged = "%northWest", northEastDamaged = "%northEast",
        southWestDamaged = "%southWest", southEastDamaged = "%southEast",
    } },
    panel_gone = { { "physics_set_building_panel_state", panelID = "%panel" } },
    wall_falls = falling "falling_wall",
    tiles_fall = falling "falling_tiles",
    slates_fall = falling "falling_slates",

    death_vehicle = {
        scorch(10, "fx_body"),
        bang(), upright("explosion", "fx_body", nil, 1.35), { "camshake", strength = 0.2, duration = 0.4 },
        { "physics_orphan", rigName = "turret", after = FLIGHT },
        { "physics_sphere_explosion", center = "1.25, 0.55, -0.55", radius = 1.9, innerMagnitude = 4600,
          outerMagnitude = 4600, after = FLIGHT },
        shove(12, 260, FLIGHT),
    },
    death_building = collapse(),
    death_church = collapse(upright("falling_house", "fx_nave", nil, 1.5), upright("falling_house", "fx_tower", nil, 1.2),
                            upright("falling_house", "fx_spire")),
    wreck_vehicle = { burning(1.2) },
    wreck_building = { burning(1.8) },
    sink = { { "vehiclephysics_toggle", enable = false }, rig "<default rig>", { "physics_orphans_sink", seconds = 3 } },
}

-- Each shot and blast has a second sound, dull and long, that carries where the first is no longer heard.
for _, commands in pairs(actions) do
    for i = 1, #commands do
        local near = commands[i]
        if near.patch then
            commands[#commands + 1] = sound(near.patch .. "_far", near.marker, near.after)
        end
    end
end
return actions
