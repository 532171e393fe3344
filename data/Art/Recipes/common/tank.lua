-- What tanks have in common: running gear, bones, how they move and burn.
include "common/props"

local TRACK_X, TRACK_WIDTH, PITCH = 1.17, 0.56, 0.64 -- four links to a pitch
-- An action that runs while it drives over any of these grounds; `condition` is one more, if any.
local function driving(action, grounds, condition)
    return { start = action, when = { "Speed > 1", condition, any = each(#grounds, function(i)
        return "current_terrain_material == " .. grounds[i]
    end) } }
end
local DRY = "InRain == False"

-- In one cycle of the wheels. A picture that shows more than half a cycle later than the one before passes for a step
-- back, and the marks on the ground would have gaps.
local TURNS = 4

local AT_REST = 0.418 -- of the variables wheel_*_travel: the spring's length less what the hull's weight takes

local links = { fill { colour = 0x4A443E, shine = 0.7 }, grain { size = 0.05, vary = 0.25 }, edges(0.015, 0.5) }
local TRACK_PICTURE = {
    size = 128, area = { TRACK_WIDTH, PITCH }, reach = 0.08,
    weather = {
        blotches { size = 0.07, hollow = { 0.4, -0.2 }, cover = 0.8, soft = 0.3, colour = 0x6A563C, shine = 0 },
        fill { inside = { { -1, -1, 0.04 }, { 1, 1, 1 } }, colour = 0x8E8C88, shine = 1, opacity = 0.8 },
    },
    shapes = { paint = links,
        box { size = { 1, 1, 0.01 }, at = { 0, 0, -0.03 }, paint = BLACK },
        { at = { 0, -PITCH * 5 / 8, 0 }, copies = { 6, at = { 0, PITCH / 4, 0 } },
          box { size = { 0.5, 0.135, 0.04 }, bevel = 0.01 },
          box { size = { 0.25, 0.04, 0.06 }, at = { 0.115, 0, 0.02 }, turn = { 0, 0, 10 }, bevel = 0.012, mirror = true },
          box { size = { 0.06, 0.1, 0.05 }, at = { 0.255, 0.08, 0 }, bevel = 0.01, mirror = true } },
    },
}

-- Steel plate in a colour, with whatever is painted on it; then the wear.
function armour(colour, ...)
    return {
        fill { colour = colour, shine = 0.55, vary = 0.04 },
        { ... },
        grain { size = 0.6, vary = 0.1 },
        grain { size = 0.05, octaves = 1, vary = 0.04, raise = 0.0012 },
        fill { up = { 1, 0.3 }, shade = 0.08 },
        edges(0.04, 0.38),
        blotches { edge = { 0, 0.07 }, size = 0.07, octaves = 2, cover = 0.24, soft = 0.08, colour = 0x3A302A, opacity = 0.8, shine = 1, raise = -0.001 },
        blotches { size = { 0.05, 0.6, 0.05 }, octaves = 2, up = { 0.6, 0.9 }, cover = 0.1, soft = 0.15, colour = 0x5E3A22, opacity = 0.5 },
    }
end
BOLTS = rivets { size = 0.17, inset = 0.065, joint = 0.014, shade = 0.3, raise = 0.012 }
GRILLE = { fill { colour = 0x141412 }, bricks { size = { 9, 0.085, 1 }, joint = 0.04, stagger = 0, colour = 0x4E5048, raise = 0.02 } }
function seam(t) return patch(with({ line = 0.018, shade = -0.55, raise = -0.008 }, t)) end

local function wheel(radius, paint, sides)
    return lathe { sides = sides, turn = { 0, 0, -90 }, smooth = 35, paint = paint, profile = {
        { radius, -0.2 }, { radius, 0.2 }, { radius * 0.8, 0.21, last = 1 }, { radius * 0.7, 0.12, last = 0 },
        { radius * 0.3, 0.16, last = 0 }, { radius * 0.2, 0.25, last = 1 } } }
end

-- The band around the wheels, clockwise as seen from the right: over the top to the front, and back along the ground.
local function track_path(gear)
    local path, front, rear, road = {}, gear.front, gear.rear, gear.road
    local function around(w, angle, last) path[#path + 1] = { w[1] + sin(angle) * (w[3] + 0.07), w[2] + cos(angle) * (w[3] + 0.07), last = last } end
    for i = 1, 3 do
        local share = i / 4
        path[i] = { rear[1] + (front[1] - rear[1]) * share, gear.top - (i % 2) * 0.03, last = 0 }
    end
    for i, angle in ipairs { 0, 38, 76, 114, 148 } do around(front, angle, i % 2 == 0 and 0 or nil) end
    around({ road[1], gear.radius + 0.07, gear.radius }, 150, 1)
    for i, z in ipairs(road) do path[#path + 1] = { z, 0, last = (i > 1 and i < #road) and 1 or nil } end
    around({ road[#road], gear.radius + 0.07, gear.radius }, 210, 1)
    for i, angle in ipairs { 212, 246, 284, 322, 360 } do around(rear, angle, i % 2 == 0 and 0 or nil) end
    return path
end

function tank(t)
    local gear = t.gear
    local bones = {
        { "hull", at = { 0, 0.8, 0 } },
        { "turret", parent = "hull", at = t.turret },
        { "cradle", parent = "turret", at = t.cradle },
        { "barrel", parent = "cradle", at = t.cradle },
    }
    local animations = {
        traverse = { bone = "turret", variable = "Turret_Angle", axis = { 0, 1, 0 } },
        elevate = { bone = "cradle", variable = "Barrel_Angle", axis = { -1, 0, 0 } },
        recoil = { seconds = 0.9, keys = {
            { 0, {} }, { 0.07, { barrel = { move = { 0, 0, -0.42 } } } }, { 0.2, { barrel = { move = { 0, 0, -0.4 } } } }, { 1, {} } } },
        burst = { seconds = 0.9, keys = {
            { 0, {} },
            { 0.3, { turret = { move = { 0.1, 0.75, -0.1 }, turn = { -14, 14, 10 } }, hull = { move = { 0, 0.1, 0 } } } },
            { 0.62, { turret = { move = { 0.25, 0.06, -0.2 }, turn = { -2, 28, -7 } }, cradle = { turn = { 4, 0, 0 } } } },
            { 0.75, { turret = { move = { 0.27, 0.14, -0.2 }, turn = { -5, 30, -3 } }, cradle = { turn = { 16, 0, 0 } } } },
            { 1, { turret = { move = { 0.28, 0.08, -0.2 }, turn = { -3, 31, -6 } }, cradle = { turn = { 14, 0, 0 } },
                   hull = { move = { 0, -0.1, 0 }, turn = { 1.5, 0, 2 } } } } } },
    }
    local variables = {
        Speed = { 0, 12 }, Velocity = { 0, 12 }, Health = { 0, 1, 1 }, Turret_Angle = { -180, 180, wraps = true },
        Barrel_Angle = { -15, 25 }, engine_rpm = { 0, 10000 }, engine_gear = { 1, 2, 1 }, sound_load = { -1, 1 },
    }
    local motions = {
        { "traverse", added = true },
        { "elevate", added = true, when = ALIVE },
        { "recoil", added = true, when = { "Fire" }, once = true },
        { name = "wreck", first = {
            { "burst", name = "burnt", when = { "Posture == dead" }, from = 0.999, hold = true, added = true },
            { "burst", when = { "Posture == dying" }, hold = true, added = true } } },
    }

    local steel = { armour(gear.colour), rivets { size = 9, inset = 0.045, joint = 0.016, shade = -0.5, raise = 0.01 } }
    local tyred = { steel, fill { inside = { { 0, -1, -9 }, { TRACK_X + 0.1, 9, 9 } }, colour = 0x26241F },
                    decal { outline = DISC, size = gear.radius * 1.9, line = gear.radius * 0.28, turn = RIGHT, colour = 0x26241F, shine = 0.1,
                            at = { TRACK_X + 0.2, gear.radius + 0.07, gear.road[1] } } }
    local road, idler = wheel(gear.radius, tyred, 12), wheel(gear.front[3], steel, 10)
    local running = { share = true, detail = 1.2 }
    local carriers = { "hull" }
    for _, side in ipairs { { "r", "R", "right", 1 }, { "l", "L", "left", -1 } } do
        local turned = {}
        local function axle(name, z, y, shape)
            running[#running + 1] = { shape, bone = name .. "_r", at = { TRACK_X * side[4], y, z }, scale = { side[4], 1, 1 } }
            name = name .. "_" .. side[1]
            bones[#bones + 1] = { name, parent = "hull", at = { TRACK_X * side[4], y, z } }
            turned[name] = { turn = { 360 * TURNS, 0, 0 } }
            return name
        end
        axle("front", gear.front[1], gear.front[2], idler)
        axle("rear", gear.rear[1], gear.rear[2], idler)
        for i, z in ipairs(gear.road) do
            local name = axle("wheel" .. i, z, gear.radius + 0.07, road)
            -- what the track follows: it rises with the wheel, but doesn't turn
            local spring = "spring" .. i .. "_" .. side[1]
            bones[#bones + 1] = { spring, parent = "hull", at = { TRACK_X * side[4], 0, z } }
            carriers[i + 1] = "spring" .. i .. "_r"

            local variable = string.format("wheel_%s%02d_travel", side[2], 1 + math.floor((i - 1) * 3 / (#gear.road - 1) + 0.5))
            if not animations[variable] then
                variables[variable] = { 0, 1, AT_REST }
                animations[variable] = { seconds = 1, even = true, rate = 25, keys = { { AT_REST - 0.14, {} }, { AT_REST + 0.14, {} } } }
                motions[#motions + 1] = { variable, added = true, time = variable, hold = true }
            end
            for key, lift in ipairs { 0.14, -0.14 } do
                local pose = animations[variable].keys[key][2]
                pose[name], pose[spring] = { move = { 0, lift, 0 } }, { move = { 0, lift, 0 } }
            end
        end
        local speed = "tread_" .. side[3] .. "_velocity"
        local pitches = TURNS * math.floor(2 * math.pi * gear.radius / PITCH + 0.5)
        variables[speed] = { -12, 12 }
        animations["roll_" .. side[3]] = {
            seconds = TURNS, stride = pitches * PITCH, even = true, rate = 8, keys = { { 0, {} }, { 1, turned } },
            slides = { ["track_" .. side[3]] = { 0, -pitches } },
            events = side[3] == "right" and each(TURNS, function(i) return { (i - 0.5) / TURNS, "treads", when = { "InWater == False" } } end) or nil,
        }
        motions[#motions + 1] = { "roll_" .. side[3], added = true, pace = speed }
    end
    for _, side in ipairs { { "r", 1 }, { "l", -1 } } do
        bones[#bones + 1] = { "run_" .. side[1], parent = "hull", at = { TRACK_X * side[2], gear.top - 0.2, gear.rear[1] },
                              tip = { TRACK_X * side[2], gear.top - 0.2, gear.front[1] } }
    end
    carriers[1] = "run_r"
    local band = belt { path = track_path(gear), width = TRACK_WIDTH, thickness = 0.07, pitch = PITCH, at = { TRACK_X, 0, 0 }, bone = carriers }

    return {
        bones = bones,
        atlas = { size = 1024, reach = 0.8, shade = 0.65 },
        pictures = { track_right = TRACK_PICTURE, track_left = TRACK_PICTURE },
        weather = weather(1.05),
        wreck = { when = DESTROYED, unless = ALIVE, paint = BURNT_METAL },
        levels = { { from = 42, smallest = 0.07 }, { from = 95, smallest = 0.2 } },
        shapes = {
            { part = "hull", bone = "hull", t.hull, running,
              { band, picture = "track_right" }, { band, picture = "track_left", scale = { -1, 1, 1 } } },
            { part = "turret", bone = "turret", t.top },
        },
        markers = {
            fx_muzzle = { bone = "barrel", at = t.muzzle },
            fx_body = { bone = "hull", at = { 0, 1.3, 0 } },
            fx_smoke = { bone = "hull", at = { 0, 1.7, -1.3 } },
            fx_track_l = { bone = "hull", at = { -TRACK_X, 0.05, -1.9 } },
            fx_track_r = { bone = "hull", at = { TRACK_X, 0.05, -1.9 } },
            exhaust = { bone = "hull", at = t.exhaust, turn = { 0, 180, 0 } },
            commander = { bone = "turret", at = t.hatch },
        },
        properties = { material = "metal", sfx_vehiclemaxvelocity = 6 },
        variables = variables,
        states = { Posture = POSTURES, InWater = { "False", "True" }, InRain = { "False", "True" },
                   current_terrain_material = GROUNDS },
        behaviours = {
            driving("dust_grass", { "grass", "drygrass" }, DRY),
            driving("dust_dirt", { "road", "dirt", "gravel", "rock" }, DRY),
            driving("dust_sand", { "sand" }, DRY),
            driving("wake", { "water" }),
            { start = "exhaust", when = { "Speed > 0.2" } },
            { start = "tracks", when = { "Speed > 0.2" } },
            { start = "engine", when = ALIVE },
        },
        events = { "Fire", "Hit", "Death" },
        animations = animations,
        motions = motions,
    }
end

-- A gun from pairs of radius and distance ahead of the cradle.
function gun(cradle, paint, profile)
    local sooty = { paint, blotches { size = 0.2, inside = { { -1, 0, cradle[3] + profile[#profile][2] - 0.25 }, { 1, 9, 9 } },
                                      cover = 0.9, soft = 0.4, colour = 0x1E1C1A, opacity = 0.8 } }
    local tip = profile[#profile]
    profile[#profile + 1] = { tip[1] * 0.6, tip[2], last = 0 }
    profile[#profile + 1] = { tip[1] * 0.55, tip[2] - 0.2, last = 0 }
    return lathe { bone = "barrel", at = cradle, turn = { 90, 0, 0 }, sides = 10, smooth = 40, paint = sooty, profile = profile }
end

-- A ring to stand in, and its lid thrown back.
function cupola(t)
    return { at = t.at, paint = t.paint,
        lathe { sides = 12, smooth = 40, profile = { { 0.38, -0.1 }, { 0.37, t.height - 0.04 }, { 0.33, t.height }, { 0.27, t.height, last = 1 } },
                paint = { t.paint, decal { outline = DISC, size = 0.54, at = add(t.at, { 0, t.height, 0 }), turn = TOP, colour = 0x0E0D0C, shine = 0 } } },
        box { size = { 0.14, 0.05, 0.05 }, at = { 0, t.height - 0.08, 0.36 }, copies = { 6, turn = { 0, 60, 0 } }, paint = BLACK, last = 0 },
        dome { radius = 0.29, height = 0.07, sides = 10, at = { 0, t.height + 0.24, -0.42 }, turn = { -112, 0, 0 }, lost = true },
    }
end

function lamp(t)
    return with(t, {
        lathe { sides = 8, turn = { 90, 0, 0 }, profile = { { 0.03, -0.09 }, { 0.085, -0.03 }, { 0.09, 0.05 } } },
        drum { radius = 0.07, height = 0.01, sides = 8, at = { 0, 0, 0.052 }, turn = { 90, 0, 0 }, paint = { fill { colour = 0xD8D4B8, shine = 1 } } },
    })
end

function shovel(t)
    return with(t, { lost = true, last = 0,
        rod { from = { 0, 0.03, -0.45 }, to = { 0, 0.03, 0.35 }, radius = 0.022, paint = wood(0x9A7648, 3) },
        box { size = { 0.17, 0.025, 0.26 }, at = { 0, 0.03, 0.46 }, paint = STEEL },
    })
end

function spare_links(t)
    return with(t, { box { size = { 0.5, 0.06, 0.13 }, copies = { t.count, at = { 0, 0, 0.155 } }, paint = RUST } })
end

function aerial(at)
    return { at = at, paint = STEEL, lost = true,
        drum { radius = 0.04, height = 0.14, sides = 5 },
        loft { sides = 3, last = 1, path = { { 0, 0, 0, 0.014 }, { 0, 0.9, -0.04, 0.012 }, { 0, 1.7, -0.2, 0.008 } } } }
end
