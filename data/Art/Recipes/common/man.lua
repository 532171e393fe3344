-- What all soldiers have in common: bones, the body under the uniform, and how they move.
include "common/paints"

local function both(bones, bone)
    for _, side in ipairs { { "_r", 1 }, { "_l", -1 } } do
        local function mirrored(p) return p and { p[1] * side[2], p[2], p[3] } end
        bones[#bones + 1] = with(bone, {
            bone[1] .. side[1], parent = bone.parent or bone.below .. side[1], at = mirrored(bone.at), tip = mirrored(bone.tip),
        })
    end
end

MAN_BONES = {
    { "pelvis", at = { 0, 0.97, 0 } },
    { "spine", parent = "pelvis", at = { 0, 1.10, 0 } },
    { "chest", parent = "spine", at = { 0, 1.28, 0 } },
    { "neck", parent = "chest", at = { 0, 1.50, 0 } },
    { "head", parent = "neck", at = { 0, 1.58, 0.01 }, tip = { 0, 1.78, 0.01 } },
    { "weapon", parent = "chest", at = { 0.12, 1.15, 0.2 } },
}
both(MAN_BONES, { "collar", parent = "chest", at = { 0.05, 1.47, 0 }, tip = { 0.15, 1.47, 0 } })
both(MAN_BONES, { "arm", parent = "chest", at = { 0.21, 1.44, 0 } })
both(MAN_BONES, { "forearm", below = "arm", at = { 0.33, 1.18, -0.02 } })
both(MAN_BONES, { "hand", below = "forearm", at = { 0.42, 0.94, 0.03 }, tip = { 0.45, 0.84, 0.05 }, bend = { 0, 0, -1 } })
both(MAN_BONES, { "thigh", parent = "pelvis", at = { 0.1, 0.94, 0 } })
both(MAN_BONES, { "shin", below = "thigh", at = { 0.12, 0.52, 0.03 } })
both(MAN_BONES, { "foot", below = "shin", at = { 0.13, 0.1, -0.01 }, tip = { 0.13, 0, 0.14 }, bend = { 0, 0, 1 }, foot = true })

SKIN = { fill { colour = 0xD2A07E, shine = 0.2 }, grain { size = 0.06, octaves = 2, vary = 0.06 } }
local features = {
    decal { outline = DISC, size = { 0.03, 0.015, 1 }, at = { 0.036, 1.662, 0.1 }, turn = FRONT, mirror = true, colour = 0xFFF4E8 },
    decal { outline = DISC, size = { 0.013, 0.015, 1 }, at = { 0.035, 1.662, 0.1 }, turn = FRONT, mirror = true, colour = 0x201814 },
    patch { size = { 0.042, 0.009 }, at = { 0.038, 1.68, 0.1 }, turn = FRONT, mirror = true, colour = 0x4A3220 },
    patch { size = { 0.05, 0.009 }, at = { 0, 1.6, 0.1 }, turn = FRONT, colour = 0x8A4034 },
}
-- Lighter than the hands, as the helmet shades it.
local face = {
    fill { colour = 0xFFD0A8, shine = 0.2 },
    grain { size = 0.06, octaves = 2, vary = 0.06 },
    decal { outline = DISC, size = { 0.045, 0.03, 1 }, at = { 0.052, 1.625, 0.1 }, turn = FRONT, mirror = true, soft = 0.02, colour = 0xE8906C, opacity = 0.5 },
    decal { outline = DISC, size = { 0.12, 0.07, 1 }, at = { 0, 1.57, 0.1 }, turn = FRONT, soft = 0.02, colour = 0x9A806C, opacity = 0.35 },
    decal { outline = DISC, size = { 0.046, 0.026, 1 }, at = { 0.036, 1.664, 0.1 }, turn = FRONT, mirror = true, soft = 0.008, shade = -0.25, raise = -0.006 },
    features,
    fill { inside = { { -1, 1.62, -1 }, { 1, 2, -0.02 } }, colour = 0x5A4030 },
    patch { size = { 0.014, 0.2 }, at = { 0.08, 1.62, 0.035 }, turn = { 0, -90, 14 }, depth = 0.06, mirror = true, colour = 0x4A3826 },
}
local bare = { fill { colour = 0xFFC8A0, shine = 0.2 } }

-- What makes one man of a squad another: layers over the paint of all, and how he wears his helmet.
local function skin(t)
    return {
        patch(with({ size = { 0.2, 0.14 }, at = { 0, 1.62, 0.06 }, turn = FRONT, depth = 0.09, soft = 0.005 }, t)),
        patch(with({ size = { 0.16, 0.16 }, at = { 0.05, 1.62, 0 }, turn = RIGHT, depth = 0.045, mirror = true, soft = 0.005 }, t)),
        fill(with({ inside = { { 0.38, 0.8, -0.03 }, { 0.52, 0.95, 0.12 } }, mirror = true }, t)),
        features,
    }
end
local function hair(width, height, y, t)
    return decal(with({ outline = DISC, size = { width, height, 1 }, at = { 0, y, 0.12 }, turn = FRONT, depth = 0.12, colour = 0x3A2818 }, t))
end
local looks = {
    { when = { any = { "Variation < 0.125", "Variation >= 0.875" } }, helmet = { 0, 0, 0 }, paint = {} },
    { when = { "Variation >= 0.125", "Variation < 0.375" }, helmet = { 5, 0, 7 }, paint = {
        skin { colour = 0xC08058, opacity = 0.45 }, hair(0.105, 0.018, 1.616), fill { height = { 1.5, 1.49 }, shade = 0.1 } } },
    { when = { "Variation >= 0.375", "Variation < 0.625" }, helmet = { -15, 0, -3 }, paint = {
        skin { colour = 0xE89878, opacity = 0.2 }, hair(0.15, 0.085, 1.583, { colour = 0x7A5638, soft = 0.015, opacity = 0.7 }),
        patch { size = { 0.05, 0.009 }, at = { 0, 1.6, 0.1 }, turn = FRONT, colour = 0x8A4034 } } },
    { when = { "Variation >= 0.625", "Variation < 0.875" }, helmet = { -4, 0, -9 }, paint = {
        skin { colour = 0x8A5A3C, opacity = 0.6 }, fill { height = { 1.5, 1.49 }, shade = -0.1 } } },
}
function worn(helmet)
    return each(#looks, function(i)
        return { look = i, share = true, at = { 0, 1.7, 0.01 }, turn = looks[i].helmet, { at = { 0, -1.7, -0.01 }, helmet } }
    end)
end

-- A strap painted around the body, from one height to another.
function band(from, to, t) return fill(with({ inside = { { -1, from, -1 }, { 1, to, 1 } }, raise = 0.006 }, t)) end

-- Head, trunk and arms.
function upper_body(tunic, sleeve)
    return {
        { bone = "head", detail = 1.6, paint = face,
          loft { sides = 10, bone = { "neck", "head" }, caps = false, path = {
              { 0, 1.48, -0.005, 0.058 }, { 0, 1.555, 0.008, 0.056, 0.062, last = 0 }, { 0, 1.585, 0.022, 0.068, 0.088 },
              { 0, 1.66, 0.014, 0.084, 0.1, last = 1 }, { 0, 1.74, 0.008, 0.08, 0.095 } } },
          box { size = { 0.032, 0.045, 0.04 }, top = { 0.45, 0.3 }, at = { 0, 1.64, 0.112 }, paint = bare, last = 0 },
          box { size = { 0.016, 0.046, 0.028 }, top = { 0.8, 1.1 }, at = { 0.086, 1.642, 0 }, turn = { 0, -14, 0 }, mirror = true, paint = bare, last = 0 } },
        loft { sides = 12, square = 0.35, paint = tunic, bone = { "pelvis", "spine", "chest" }, path = {
            { 0, 0.86, 0.004, 0.208, 0.145 }, { 0, 0.97, 0, 0.192, 0.135, last = 0 }, { 0, 1.06, 0, 0.158, 0.115 },
            { 0, 1.15, 0.003, 0.175, 0.128, last = 0 }, { 0, 1.3, 0.008, 0.192, 0.138, last = 1 }, { 0, 1.43, 0, 0.205, 0.12 },
            { 0, 1.5, -0.008, 0.12, 0.085, last = 1 }, { 0, 1.535, -0.005, 0.072, 0.074 } } },
        { mirror = true,
          loft { sides = 9, paint = sleeve, bone = { "collar_r", "arm_r", "forearm_r" }, path = {
              { 0.12, 1.455, 0, 0.035, 0.06 }, { 0.175, 1.44, 0, 0.062, 0.078, last = 0 }, { 0.218, 1.41, 0, 0.074, 0.078 }, { 0.275, 1.3, -0.01, 0.066, 0.07, last = 0 },
              { 0.33, 1.18, -0.02, 0.06, 0.064 }, { 0.37, 1.07, 0, 0.058, 0.06, last = 0 }, { 0.415, 0.955, 0.027, 0.043 } } },
          loft { sides = 6, paint = SKIN, bone = "hand_r", last = 1, path = {
              { 0.412, 0.965, 0.025, 0.028, 0.033 }, { 0.435, 0.9, 0.04, 0.036, 0.052 }, { 0.44, 0.835, 0.05, 0.028, 0.04 } } } },
    }
end

-- `calf` is the half width of the legs below the knee.
function legs(trousers, boots, calf)
    return { mirror = true,
        loft { sides = 10, paint = trousers, bone = { "thigh_r", "shin_r" }, caps = false, path = {
            { 0.085, 0.98, 0, 0.088, 0.105 }, { 0.105, 0.8, 0.01, 0.1, 0.112, last = 1 }, { 0.116, 0.6, 0.026, 0.084, 0.092, last = 0 },
            { 0.12, 0.52, 0.03, 0.078, 0.086 }, { 0.123, 0.42, 0.012, calf, calf + 0.01, last = 0 },
            { 0.126, 0.3, 0, calf - 0.004, calf + 0.002, last = 1 }, { 0.128, 0.25, 0, 0.058, 0.064, last = 0 }, { 0.13, 0.08, -0.01, 0.052, 0.06 } } },
        loft { sides = 8, square = 0.6, paint = boots, bone = "foot_r", path = {
            { 0.13, 0.06, -0.085, 0.042, 0.058 }, { 0.13, 0.07, 0.03, 0.054, 0.07, last = 1 }, { 0.13, 0.042, 0.13, 0.056, 0.042, last = 0 },
            { 0.13, 0.03, 0.185, 0.036, 0.028 } } },
    }
end

MAN_WEATHER = {
    blotches { size = 0.09, height = { -0.1, 0.75 }, cover = 0.7, soft = 0.25, colour = 0x6A5840, opacity = 0.6, shine = 0 },
    fill { height = { 1.6, 0.6 }, shade = 0.14 }, -- the eye goes to head and shoulders
}

-- poses

local grip = {
    hand_r = { on = "weapon", at = { 0.035, -0.045, -0.08 }, bend = { 0.8, -0.6, -0.5 } },
    hand_l = { on = "weapon", at = { -0.05, -0.06, 0.25 }, bend = { -0.6, -1, -0.1 }, turn = { 0, 0, 20 } },
}
local function feet(left, right, leftTurn, rightTurn)
    return { foot_l = { at = left, turn = leftTurn }, foot_r = { at = right, turn = rightTurn } }
end

local function standing(breath, look)
    return with(grip, feet({ -0.17, 0.1, 0.1 }, { 0.17, 0.1, -0.1 }, { 0, -6, 0 }, { 0, 28, 0 }), {
        pelvis = { move = { 0.012 * look / 40, -0.035 - 0.006 * breath, 0 }, turn = { 0, 14, 0 } },
        spine = { turn = { 3, look * 0.15, 0 } },
        chest = { turn = { 2 + 1.5 * breath, look * 0.15, 0 } },
        neck = { turn = { 0, look * 0.3 - 6, 0 } },
        head = { turn = { -3, look * 0.5 - 6, 0 } },
        weapon = { on = "chest", at = { 0.1, -0.15, 0.2 }, turn = { 14 + 2 * breath, -60, 0 } },
    })
end

-- The butt on the ground, the weight on one leg.
local function at_ease(breath, look, lean)
    return with(feet({ -0.17, 0.1, 0.12 }, { 0.15, 0.1, -0.05 }, { 0, -22, 0 }, { 0, 24, 0 }), {
        pelvis = { move = { 0.04 * lean, -0.03 - 0.006 * breath, 0 }, turn = { 0, 4, -3 * lean } },
        spine = { turn = { 2, look * 0.1, 2 * lean } },
        chest = { turn = { 1 + 1.5 * breath, look * 0.15, 2 * lean } },
        neck = { turn = { 0, look * 0.3, 0 } },
        head = { turn = { -2, look * 0.5, -2 * lean } },
        weapon = { at = { 0.33, 0.4, 0.2 }, turn = { -84, 0, 0 } },
        hand_r = { on = "weapon", at = { 0.03, -0.02, 0.56 }, bend = { 0.8, -0.3, -0.7 } },
        hand_l = { at = { -0.25, 1.02, 0.08 }, bend = { -1, 0, -0.5 }, turn = { 0, 0, -50 } },
    })
end

-- Looks down at the rifle; `bolt` is how far its bolt is drawn.
local function checking(bolt, nod)
    return with(grip, feet({ -0.14, 0.1, 0.14 }, { 0.17, 0.1, -0.08 }, { 0, -10, 0 }, { 0, 30, 0 }), {
        pelvis = { move = { -0.015, -0.04, 0 }, turn = { 0, 6, 0 } },
        spine = { turn = { 5, 0, 0 } },
        chest = { turn = { 6, 0, 0 } },
        neck = { turn = { 6 + nod * 0.5, 0, 0 } },
        head = { turn = { 8 + nod, 4, 0 } },
        weapon = { on = "chest", at = { 0.1, -0.08, 0.27 }, turn = { -26, -42, -18 } },
        hand_r = { on = "weapon", at = { 0.05, 0.01 + 0.02 * bolt, 0.02 - 0.1 * bolt }, bend = { 0.9, -0.6, -0.3 } },
    })
end

-- On one knee, the rifle across the other.
local function kneeling(breath, look)
    return with(grip, {
        pelvis = { move = { 0, -0.475 - 0.004 * breath, -0.05 }, turn = { 2, 14, 0 } },
        spine = { turn = { 5, look * 0.15 - 5, 0 } },
        chest = { turn = { 5 + 1.5 * breath, look * 0.15 - 5, 0 } },
        neck = { turn = { -3, look * 0.3, 0 } },
        head = { turn = { -5, look * 0.5, 0 } },
        weapon = { on = "chest", at = { 0.12, -0.2, 0.22 }, turn = { -22 + breath, -38, 0 } },
        foot_l = { at = { -0.12, 0.1, 0.34 }, turn = { 0, -8, 0 }, bend = { -0.3, 0.6, 1 } },
        foot_r = { at = { 0.11, 0.17, -0.38 }, turn = { 62, 16, 0 }, bend = { 0.1, -0.3, 1 } },
    })
end

-- `sink` lowers the whole body, `hips` is how far they are turned away from the enemy.
local function aiming(sink, hips, sway)
    return with(grip, {
        pelvis = { move = { 0, -sink, -0.03 }, turn = { 3, hips, 0 } },
        spine = { turn = { 5, (44 - hips) / 2, 0 } },
        chest = { turn = { 5 + sway, (44 - hips) / 2, 0 } },
        neck = { turn = { 6, -20, 0 } },
        head = { turn = { -2, -22, -12 } },
        weapon = { at = { 0.16, 1.45 - sink, 0.23 }, turn = { sway * 0.6, sway * 0.4, 0 } },
        hand_r = with(grip.hand_r, { bend = { 1, -0.5, 0.1 } }),
    })
end
local function aim_standing(sway)
    return with(aiming(0.07, 32, sway), feet({ -0.13, 0.1, 0.22 }, { 0.19, 0.1, -0.24 }, { 0, 12, 0 }, { 0, 60, 0 }))
end
local function aim_kneeling(sway)
    return with(aiming(0.47, 26, sway), {
        foot_l = { at = { -0.1, 0.1, 0.36 }, turn = { 0, 10, 0 }, bend = { -0.3, 0.6, 1 } },
        foot_r = { at = { 0.1, 0.17, -0.36 }, turn = { 62, 20, 0 }, bend = { 0, -0.3, 1 } },
    })
end

-- The body's part of a step; the gait adds the way of the feet. The left foot comes down at 0.
local function stepping(t)
    local keys = each(8, function(i)
        local angle = (i - 1) * 45
        local sink = t.sink + t.bob * cos(2 * (angle - t.lowest))
        local pose = t.aim and aiming(sink, 10 + 4 * cos(angle), 0) or with(grip, {
            pelvis = { move = { -0.015 * sin(angle), -sink, 0 }, turn = { t.lean * 0.5, 9 * cos(angle), 0 } },
            spine = { turn = { t.lean * 0.3, 5 - 7 * cos(angle), 0 } },
            chest = { turn = { t.lean * 0.3, 5 - t.swing * cos(angle), 0 } },
            neck = { turn = { -t.lean * 0.4, -5, 0 } },
            head = { turn = { -t.lean * 0.4, (t.swing - 2) * cos(angle) - 5, 0 } },
            weapon = { on = "chest", at = { 0.1, -0.11, 0.2 }, turn = { t.muzzle + 3 * cos(2 * angle), -58, 0 } },
        })
        return { (i - 1) / 8, with(pose, feet({ -0.1, 0.1, t.behind }, { 0.1, 0.1, t.behind })) }
    end)
    return {
        seconds = t.seconds, loop = true, compressed = true, keys = keys, stride = t.stride,
        gait = { feet = { "foot_l", "foot_r" }, ground = t.ground, lift = t.lift, roll = t.roll },
        events = { { 0.01, "footstep" }, { 0.51, "footstep" } },
    }
end
local walk = { seconds = 0.95, stride = 1.25, ground = 0.56, lift = 0.09, roll = 32, behind = -0.06,
               sink = 0.055, bob = 0.018, lowest = 10, lean = 7, swing = 5, muzzle = 8 }
local run = { seconds = 0.66, stride = 2.6, ground = 0.3, lift = 0.3, roll = 48, behind = -0.1,
              sink = 0.085, bob = 0.03, lowest = 50, lean = 20, swing = 11, muzzle = -24 }

local function limp(t)
    return {
        pelvis = { move = t.hips, turn = t.turn }, spine = { turn = t.back }, chest = { turn = t.back },
        neck = { turn = t.head }, head = { turn = t.head }, weapon = { at = t.rifle[1], turn = t.rifle[2] },
        hand_l = { at = t.hands[1], bend = { -1, -0.5, -0.2 } }, hand_r = { at = t.hands[2], bend = { 1, -0.5, -0.2 } },
        foot_l = { at = t.feet[1], turn = t.feet[3] }, foot_r = { at = t.feet[2], turn = t.feet[4], bend = t.knee },
    }
end
local on_back = {
    hips = { 0, -0.82, -0.62 }, turn = { -84, 8, 0 }, back = { 2, 0, 3 }, head = { -8, 22, 0 }, knee = { 1, 0, 0.5 },
    rifle = { { 0.72, 0.04, -0.45 }, { 0, 25, 90 } }, hands = { { -0.72, 0.05, -1.3 }, { 0.55, 0.05, -0.85 } },
    feet = { { -0.2, 0.08, 0.17 }, { 0.2, 0.08, 0 }, { -65, -35, 0 }, { -55, 60, 0 } },
}
local on_face = {
    hips = { 0, -0.83, 0.72 }, turn = { 88, -8, 0 }, back = { 1, 0, -4 }, head = { -4, -32, 0 }, knee = { 1, 0, 0.15 },
    rifle = { { -0.68, 0.04, 1.15 }, { 0, -20, 90 } }, hands = { { -0.42, 0.05, 0.78 }, { 0.36, 0.05, 1.58 } },
    feet = { { -0.12, 0.1, -0.1 }, { 0.26, 0.09, 0.08 }, { 140, 0, 0 }, { 130, -20, 0 } },
}
-- Those of one squad don't all lie alike.
local bent_on_back = with(on_back, {
    turn = { -84, 26, 0 }, back = { 10, 6, -6 }, head = { 14, -34, 0 }, knee = { -0.5, 1, 0.3 },
    rifle = { { -0.75, 0.04, -0.2 }, { 0, -65, 90 } }, hands = { { -0.3, 0.3, -0.72 }, { 0.78, 0.05, -1.15 } },
    feet = { { -0.3, 0.08, 0.02 }, { 0.16, 0.1, -0.2 }, { -60, -50, 0 }, { -12, 15, 0 } },
})
local sprawled_on_back = with(on_back, {
    turn = { -84, -14, 0 }, back = { 0, -4, -5 }, head = { -6, -28, 0 },
    rifle = { { 0.35, 0.04, -1.75 }, { 0, 80, 90 } }, hands = { { -0.55, 0.05, -0.75 }, { 0.42, 0.05, -1.72 } },
    feet = { { -0.42, 0.08, 0.08 }, { 0.36, 0.08, 0.1 }, { -60, -50, 0 }, { -60, 45, 0 } },
})
local bent_on_face = with(on_face, {
    turn = { 88, 14, 0 }, back = { 0, 4, 8 }, head = { -4, 36, 0 }, knee = { 1, 0, -0.2 },
    rifle = { { 0.62, 0.04, 1.35 }, { 0, 60, 90 } }, hands = { { -0.5, 0.05, 1.5 }, { 0.3, 0.05, 0.7 } },
    feet = { { -0.2, 0.1, -0.08 }, { 0.42, 0.09, 0.3 }, { 135, 15, 0 }, { 125, -50, 0 } },
})
local sprawled_on_face = with(on_face, {
    turn = { 88, 4, 0 }, back = { 1, 0, 3 }, head = { -4, 26, 0 },
    rifle = { { 0.2, 0.04, 2.05 }, { 0, 100, 90 } }, hands = { { -0.62, 0.05, 1.42 }, { 0.66, 0.05, 1.3 } },
    feet = { { -0.34, 0.1, -0.06 }, { 0.32, 0.09, -0.06 }, { 140, 20, 0 }, { 135, -20, 0 } },
})
local planted = { { -0.17, 0.1, 0.1 }, { 0.17, 0.1, -0.1 } }
local function die_backward(lying)
    return { seconds = 1.35, compressed = true, keys = {
        { 0, standing(0, 0) },
        { 0.16, limp { hips = { 0, -0.05, -0.1 }, turn = { -8, 20, 0 }, back = { -10, 5, 0 }, head = { -14, 0, 0 }, feet = planted,
                       rifle = { { 0.3, 1.3, 0.15 }, { -25, -25, 10 } }, hands = { { -0.35, 1.35, 0.2 }, { 0.33, 1.25, 0.08 } } } },
        { 0.42, limp { hips = { 0, -0.38, -0.38 }, turn = { -30, 14, 0 }, back = { 6, 0, 0 }, head = { 4, 5, 0 }, feet = planted,
                       rifle = { { 0.6, 0.85, -0.15 }, { -30, 10, 50 } }, hands = { { -0.5, 1.15, -0.35 }, { 0.52, 0.95, -0.3 } } } },
        { 0.62, limp(with(lying, { hips = { 0, -0.8, -0.6 }, turn = add(lying.turn, { 12, 1, 0 }), back = { 5, 0, 2 }, head = { 12, 8, 0 },
                                     hands = { { -0.62, 0.55, -1.05 }, { 0.55, 0.42, -0.8 } },
                                     feet = { { -0.19, 0.2, 0.14 }, { 0.19, 0.14, -0.02 }, { -40, -15, 0 }, { -30, 40, 0 } } })) },
        { 0.74, limp(with(lying, { turn = add(lying.turn, { -4, 0, 0 }), head = add(lying.head, { -2, -10, 0 }) })) },
        { 0.85, limp(with(lying, { hips = { 0, -0.805, -0.62 }, head = add(lying.head, { 6, -4, 0 }) })) },
        { 1, limp(lying) } } }
end
local function die_forward(lying)
    return { seconds = 1.7, compressed = true, keys = {
        { 0, standing(0, 0) },
        { 0.15, limp { hips = { 0, -0.1, -0.02 }, turn = { 10, 5, 0 }, back = { 14, -4, 0 }, head = { 10, 0, 0 }, feet = planted,
                       rifle = { { -0.15, 0.95, 0.42 }, { 25, -50, 10 } }, hands = { { -0.2, 0.95, 0.38 }, { 0.05, 1.08, 0.22 } } } },
        { 0.4, limp { hips = { 0, -0.47, 0.25 }, turn = { 12, -4, 0 }, back = { 8, -3, 0 }, head = { -10, 0, 0 },
                      feet = { { -0.14, 0.15, -0.08 }, { 0.17, 0.15, -0.1 }, { 70, 0, 0 }, { 70, 0, 0 } },
                      rifle = { { -0.55, 0.2, 0.9 }, { 12, -28, 70 } }, hands = { { -0.32, 0.5, 0.45 }, { 0.06, 0.65, 0.5 } } } },
        { 0.58, limp(with(lying, { hips = { 0, -0.53, 0.45 }, turn = add(lying.turn, { -46, 2, 0 }), back = { 8, 0, -2 }, head = { 6, -8, 0 },
                                     knee = { 0.2, 0, 1 }, hands = { { -0.36, 0.32, 0.75 }, { 0.3, 0.42, 1.05 } },
                                     feet = { { -0.13, 0.15, -0.1 }, { 0.19, 0.15, -0.08 }, { 95, 0, 0 }, { 90, 0, 0 } } })) },
        { 0.76, limp(lying) },
        { 0.86, limp(with(lying, { hips = { 0, -0.81, 0.72 }, turn = add(lying.turn, { -3, 0, 0 }) })) },
        { 1, limp(lying) } } }
end

MAN_ANIMATIONS = {
    idle = { seconds = 7, loop = true, rate = 8, compressed = true, keys = {
        { 0, standing(0, 0) }, { 0.14, standing(1, 0) }, { 0.25, standing(0, 42) }, { 0.42, standing(1, 46) },
        { 0.55, standing(0, 0) }, { 0.66, standing(1, -38) }, { 0.85, standing(0, -34) } } },
    idle_ease = { seconds = 11, loop = true, rate = 6, compressed = true, keys = {
        { 0, at_ease(0, 0, 1) }, { 0.12, at_ease(1, -30, 1) }, { 0.3, at_ease(0, -34, 1) }, { 0.42, at_ease(1, 0, -1) },
        { 0.55, at_ease(0, 10, -1) }, { 0.66, at_ease(1, 48, -1) }, { 0.84, at_ease(0, 44, -0.6) } } },
    idle_check = { seconds = 13, loop = true, rate = 8, compressed = true, keys = {
        { 0, standing(0, 0) }, { 0.12, standing(1, -30) }, { 0.25, standing(0, -34) }, { 0.34, checking(0, 0) }, { 0.42, checking(0, 6) },
        { 0.46, checking(1, 6) }, { 0.5, checking(1, 10) }, { 0.54, checking(0, 6) }, { 0.68, checking(0, -4) }, { 0.76, standing(1, 0) },
        { 0.86, standing(0, 30) } } },
    idle_kneel = { seconds = 9, loop = true, rate = 6, compressed = true, keys = {
        { 0, kneeling(0, 0) }, { 0.15, kneeling(1, 40) }, { 0.36, kneeling(0, 46) }, { 0.5, kneeling(1, 0) }, { 0.64, kneeling(0, -36) },
        { 0.85, kneeling(1, -40) } } },
    settle = { seconds = 0.9, keys = {
        { 0, standing(0, 0) },
        { 0.5, with(kneeling(0, 0), feet({ -0.13, 0.12, 0.28 }, { 0.14, 0.13, -0.28 }, { 0, 0, 0 }, { 30, 20, 0 }),
                    { pelvis = { move = { 0, -0.24, -0.02 }, turn = { 8, 14, 0 } } }) },
        { 1, kneeling(0, 0) } } },
    walk = stepping(walk),
    run = stepping(run),
    walk_aim = stepping(with(walk, { aim = true, sink = 0.08, bob = 0.01 })),
    run_aim = stepping(with(run, { aim = true, sink = 0.1, bob = 0.018 })),
    aim = { seconds = 2.6, loop = true, rate = 5, keys = { { 0, aim_standing(-1) }, { 0.5, aim_standing(1) } } },
    kneel = { seconds = 2.9, loop = true, rate = 5, keys = { { 0, aim_kneeling(-1) }, { 0.5, aim_kneeling(1) } } },
    raise = { seconds = 0.4, keys = {
        { 0, standing(0, 0) },
        { 0.55, with(aim_standing(12), { foot_r = { at = { 0.18, 0.16, -0.18 }, turn = { 10, 45, 0 } } }) },
        { 1, aim_standing(0) } } },
    kneel_down = { seconds = 0.55, keys = {
        { 0, standing(0, 0) },
        { 0.45, with(aiming(0.22, 22, 14), feet({ -0.13, 0.15, 0.26 }, { 0.14, 0.13, -0.26 }, { 0, 5, 0 }, { 30, 24, 0 })) },
        { 1, aim_kneeling(0) } } },
    -- added to whatever else he does
    fire = { seconds = 0.36, keys = {
        { 0, {} }, { 0.14, { chest = { turn = { -6, 4, 0 }, move = { 0.01, 0, -0.025 } }, head = { turn = { -4, 0, 0 } } } },
        { 0.5, { chest = { turn = { -2, 1, 0 } } } }, { 1, {} } } },
    elevate = { bone = "spine", variable = "Barrel_Angle", axis = { -0.8, 0, -0.6 } },
    die_backward = die_backward(on_back),
    die_backward_bent = die_backward(bent_on_back),
    die_backward_sprawled = die_backward(sprawled_on_back),
    die_forward = die_forward(on_face),
    die_forward_bent = die_forward(bent_on_face),
    die_forward_sprawled = die_forward(sprawled_on_face),
}

local function paced(name, when) return { name, when = when, pace = "Speed", anywhere = true } end

-- How a man falls and, once dead, has lain since; then what the living do.
local function body(alive)
    local ways = { { "die_forward", { "Fall == forward" } }, { "die_backward", {} } }
    local kinds = { { "_bent", { "Variation > 0.15", "Variation < 0.4" } }, { "_sprawled", { "Variation > 0.7" } }, { "", {} } }
    local all = {}
    for _, way in ipairs(ways) do
        for _, kind in ipairs(kinds) do
            local name, when = way[1] .. kind[1], {}
            for _, conditions in ipairs { way[2], kind[2] } do
                for _, condition in ipairs(conditions) do when[#when + 1] = condition end
            end
            all[#all + 1] = { name, name = name .. "_dead", when = with(when, { [#when + 1] = "Posture == dead" }), from = 0.999, hold = true }
            all[#all + 1] = { name, when = with(when, { [#when + 1] = "Posture == dying" }), hold = true }
        end
    end
    for _, motion in ipairs(alive) do all[#all + 1] = motion end
    return all
end

function soldier(t)
    return with({
        bones = MAN_BONES,
        enlarge = LARGER_THAN_LIFE,
        atlas = { size = 512, reach = 0.35, shade = 0.55, ground = false },
        weather = MAN_WEATHER,
        material = { soldierLight = 1 },
        looks = looks,
        levels = { { from = 30, smallest = 0.04 }, { from = 68, smallest = 0.1 } },
        properties = { material = "flesh" },
        markers = {
            fx_body = { bone = "chest", at = { 0, 1.25, 0 } },
            foot_l = { bone = "foot_l", at = { -0.13, 0, 0.14 } },
            foot_r = { bone = "foot_r", at = { 0.13, 0, 0.14 } },
        },
        variables = { Speed = { 0, 12 }, Health = { 0, 1, 1 }, Variation = { 0, 1 }, Barrel_Angle = { -15, 25 } },
        states = { Posture = POSTURES, Fall = { "backward", "forward" }, InWater = { "False", "True" },
                   current_terrain_material = GROUNDS }, -- without it nobody is told of water
        events = { "Fire", "Hit", "Death" },
        behaviours = { { start = "wading", when = { "Speed > 0.2", "InWater == True" } } },
        motions = {
            { name = "body", inStep = true, first = body {
                paced("run_aim", { "Speed >= 2.2", "Posture == aim" }),
                paced("run", { "Speed >= 2.2" }),
                paced("walk_aim", { "Speed >= 0.2", "Posture == aim" }),
                paced("walk", { "Speed >= 0.2" }),
                { "kneel", when = { "Posture == aim", "Variation > 0.5" }, anywhere = true },
                { "aim", when = { "Posture == aim" }, anywhere = true },
                { "idle_kneel", when = { "Variation > 0.75" }, anywhere = true },
                { "idle_check", when = { "Variation > 0.5" }, anywhere = true },
                { "idle_ease", when = { "Variation > 0.25" }, anywhere = true },
                { "idle", anywhere = true } } },
            { "elevate", when = { "Posture == aim" }, added = true },
            { "fire", when = { "Fire" }, once = true, added = true },
        },
        transitions = {
            { "idle", "aim", "raise", fade = 0.1 },
            { "aim", "idle", "raise", fade = 0.1, from = 1, to = 0, rate = 0.6 },
            { "idle_ease", "aim", "raise", fade = 0.15 },
            { "aim", "idle_ease", "raise", fade = 0.15, from = 1, to = 0, rate = 0.6 },
            { "idle_check", "kneel", "kneel_down", fade = 0.1 },
            { "kneel", "idle_check", "kneel_down", fade = 0.1, from = 1, to = 0, rate = 0.7 },
            { "walk", "idle_kneel", "settle" },
            { "run", "idle_kneel", "settle" },
        },
    }, t)
end
