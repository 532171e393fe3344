-- The axis sit in a bunker with a lookout on top.
include "common/camp"

local concrete = {
    fill { colour = 0x7A7870 },
    bricks { size = { 2.3, 0.26, 1 }, joint = 0.014, colour = 0x9A988C, vary = 0.06, raise = 0.006 },
    grain { size = 0.8, octaves = 4, vary = 0.12, raise = 0.01 },
    blotches { size = { 2, 2.4, 1 }, octaves = 2, seed = 6, cover = 0.33, soft = 0.04, colour = 0x5A6460, opacity = 0.7 },
    edges(0.08, 0.15),
    blotches { edge = { 0, 0.2 }, size = 0.15, cover = 0.35, colour = 0x6A665C, raise = -0.02 },
}
local function ground_plan(y, x, z, cut) return plan(y, { { x - cut, z - 0.6 }, { x, z - 0.6 - cut }, { x, cut - z - 0.6 }, { x - cut, -z - 0.6 } }) end
local iron = { painted(0x565E64), rivets { size = 0.2, inset = 0.07, joint = 0.02, shade = 0.4, raise = 0.015 } }
local function slit(t)
    return with(t, {
        box { size = { 1.3, 0.55, 0.3 }, bevel = 0.05, paint = concrete },
        box { size = { 1, 0.2, 0.32 }, paint = BLACK },
    })
end

return headquarters {
    colour = 0x5A646A, canvas = 0x7C8278, ruin = concrete, chimney = { -1.5, 3.8, -2.6 },
    building = { paint = concrete,
        stack { rings = { ground_plan(-0.6, 2.65, 3.15, 0.6), ground_plan(2.3, 2.35, 2.85, 0.55) } },
        stack { bevel = 0.14, rings = { ground_plan(2.25, 2.6, 3.1, 0.6), ground_plan(2.85, 2.6, 3.1, 0.6) }, paint = {
            concrete, fill(team { inside = { { -9, 2.42, -9 }, { 9, 2.7, 9 } } }),
            decal(team { outline = DISC, size = 2.3, at = { 0, 2.85, 0.9 }, turn = TOP }),
            decal { outline = COG, size = 1.8, at = { 0, 2.85, 0.9 }, turn = TOP, colour = 0xE4E0D4 },
            decal { outline = DISC, size = 0.8, line = 0.22, at = { 0, 2.85, 0.9 }, turn = TOP, colour = 0x26262A } } },
        lathe { sides = 12, at = { 0.7, 2.85, -1.9 }, paint = { iron, fill { inside = { { -9, 3.3, -9 }, { 9, 3.44, 9 } }, colour = 0x0E0E0E, raise = -0.03 } },
                profile = { { 1.05, 0 }, { 1, 0.7 }, { 0.8, 1, last = 1 }, { 0.45, 1.15 }, { 0, 1.2 } } },
        rod { from = { 0.7, 4, -1.9 }, to = { 0.7, 4.5, -1.9 }, radius = 0.05, paint = STEEL },
        lathe { at = { -1.5, 2.8, -2.6 }, paint = RUST, copies = { 2, at = { 0, 0, 0.9 } }, profile = { { 0.1, 0 }, { 0.1, 0.75 }, { 0.22, 0.8 }, { 0, 0.95 } } },
        box { size = { 1.05, 1.9, 0.2 }, at = { 0, 0.95, 2.42 }, paint = iron, detail = 1.3 },
        extrusion { width = 0.35, bevel = 0.05, at = { 0.75, 0, 0 }, mirror = true, outline = { { 2.2, -0.4 }, { 3.8, -0.4 }, { 3.8, 0.6 }, { 2.9, 2.1 }, { 2.2, 2.1 } } },
        box { size = { 2, 0.25, 0.9 }, at = { 0, 2.15, 2.65 }, bevel = 0.05 },
        slit { at = { 2.4, 1.55, 0.6 }, turn = { -6, 90, 0 }, mirror = true, copies = { 2, at = { 0, 0, -2.4 } } },
        slit { at = { 0, 1.55, -3.5 }, turn = { -6, 180, 0 } },
    },
}
