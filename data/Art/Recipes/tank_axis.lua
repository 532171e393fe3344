-- The axis tank: flat plates, skirts over the tracks, a wedge of a turret and a long gun.
include "common/tank"

local GREY = 0x6A737A
local camouflage = {
    blotches { size = { 1.6, 1.6, 0.6 }, octaves = 2, seed = 2, cover = 0.3, soft = 0.04, colour = 0x9A9478 },
    blotches { size = { 1.2, 1.4, 0.6 }, octaves = 2, seed = 11, cover = 0.24, soft = 0.04, colour = 0x454C52 },
}
local plain = armour(GREY, camouflage)
local bolted = { plain, BOLTS }
local function badge(at, turn, size)
    return { decal { outline = COG, size = size, at = at, turn = turn, colour = 0xE4E0D4 },
             decal { outline = DISC, size = size * 0.42, line = size * 0.12, at = at, turn = turn, colour = 0x1E1E20 } }
end
local function number(x, turn) return decal { text = "314", size = 0.2, at = { x, 1.92, -0.3 }, turn = turn, colour = 0xF0ECDC } end

local hull = armour(GREY, camouflage, badge({ 0, 1.36, 1.62 }, { 20, 180, 0 }, 0.32),
    seam { size = { 0.8, 1.1 }, at = { 0, 1.55, -1.7 }, turn = TOP }, BOLTS)
local skirt = armour(GREY, camouflage, badge({ 1.5, 1, 0.02 }, RIGHT, 0.46), badge({ -1.5, 1, 0.02 }, LEFT, 0.46),
    fill(team { inside = { { -2, 1.2, -9 }, { 2, 1.4, 9 } } }), BOLTS)
local turret = armour(GREY, camouflage, fill(team { inside = { { -2, 1.74, -0.85 }, { 2, 2.1, 0.25 } } }), number(0.9, RIGHT), number(-0.9, LEFT),
    patch(team { size = { 0.9, 0.34 }, at = { 0, 2.25, 0.55 }, turn = TOP }), BOLTS)
local fan = { fill { colour = 0x141412 }, bricks { size = { 0.07, 0.07, 1 }, stagger = 0, joint = 0.04, colour = 0x5A6066, raise = 0.01 },
              fill { edge = { 0.05, 0.06 }, colour = GREY } }

local cradle = { 0, 1.9, 1 }
return tank {
    gear = { colour = GREY, radius = 0.3, road = { 1.6, 0.96, 0.32, -0.32, -0.96, -1.6 }, front = { 2.22, 0.68, 0.3 }, rear = { -2.22, 0.66, 0.3 }, top = 1.03 },
    turret = { 0, 1.55, 0.05 }, cradle = cradle, muzzle = { 0, 1.9, 4.05 }, hatch = { -0.3, 2.42, -0.42 }, exhaust = { 0.45, 1.6, -2.6 },
    hull = { paint = plain,
        extrusion { width = 1.76, bevel = 0.025, paint = bolted, outline = {
            { -2.15, 0.38 }, { 2.05, 0.38 }, { 2.52, 0.8 }, { 2.48, 1 }, { 1.65, 1.16 }, { -2.45, 1.16 } } },
        stack { paint = hull, bevel = 0.025, rings = {
            plan(1.1, { { 1.05, 1.72 }, { 1.36, 1.45 }, { 1.36, -2.45 } }), plan(1.56, { { 1, 1.54 }, { 1.26, 1.32 }, { 1.26, -2.38 } }) } },
        { mirror = true,
          extrusion { width = 0.6, at = { 1.17, 0, 0 }, outline = {
              { -2.66, 0.92 }, { -2.45, 1.12 }, { 2.3, 1.12 }, { 2.68, 0.94 }, { 2.67, 0.91 }, { 2.29, 1.08 }, { -2.44, 1.08 } } },
          drum { radius = 0.32, height = 0.06, sides = 12, at = { 0.82, 1.58, -1.5 }, paint = fan },
          box { size = { 0.62, 0.04, 0.36 }, at = { 0.82, 1.57, -2.1 }, paint = GRILLE },
          box { size = { 0.46, 0.05, 0.38 }, bevel = 0.015, at = { 0.66, 1.58, 1.22 } },
          box { size = { 0.5, 0.04, 0.42 }, at = { 0.45, 1.1, 2.05 }, turn = { 11, 0, 0 } },
          box { size = { 0.07, 0.2, 0.22 }, at = { 0.8, 0.84, 2.56 }, paint = STEEL },
          lamp { at = { 1.12, 1.24, 1.85 }, lost = true },
          lathe { sides = 8, at = { 0.45, 0.85, -2.56 }, paint = RUST, profile = { { 0.13, 0 }, { 0.13, 0.55 }, { 0.06, 0.6, last = 1 }, { 0.06, 0.8 } } },
          rod { from = { 1.44, 1.36, -1.9 }, to = { 1.44, 1.36, 1.5 }, radius = 0.025, paint = STEEL, last = 0 },
          { paint = skirt,
            extrusion { width = 0.03, at = { 1.49, 0, 0 }, outline = { { 1.2, 0.66 }, { 1.75, 0.7 }, { 2.15, 1.08 }, { 1.55, 1.36 }, { 1.2, 1.36 } } },
            box { size = { 0.03, 0.7, 0.76 }, at = { 1.5, 1.01, 0.8 }, turn = { 1, 0, 2 }, lost = true },
            box { size = { 0.03, 0.7, 0.76 }, at = { 1.49, 1.01, 0.02 } },
            box { size = { 0.03, 0.7, 0.76 }, at = { 1.505, 1, -0.76 }, turn = { -2, 0, 3 }, lost = true },
            extrusion { width = 0.03, at = { 1.49, 0, 0 }, lost = true, outline = { { -1.16, 0.66 }, { -1.16, 1.36 }, { -2.1, 1.36 }, { -2.1, 0.95 }, { -1.8, 0.66 } } } } },
        box { size = { 0.42, 0.14, 0.1 }, at = { -0.58, 1.38, 1.65 }, bevel = 0.02,
              paint = { plain, patch { size = { 0.3, 0.035 }, at = { -0.58, 1.38, 1.7 }, turn = FRONT, colour = 0x0E0D0C } } },
        dome { radius = 0.15, height = 0.12, at = { 0.58, 1.35, 1.61 }, turn = { 70, 0, 0 } },
        rod { from = { 0.58, 1.38, 1.7 }, to = { 0.58, 1.38, 2.08 }, radius = 0.025, paint = STEEL },
        spare_links { count = 2, at = { -0.28, 0.97, 2.52 }, turn = { 80, 0, 0 }, copies = { 2, at = { 0.56, 0, 0 } } },
        shovel { at = { 1.15, 1.56, 0 } },
        { lost = true,
          fuel_can { at = { -1.05, 1.1, -2.55 }, turn = { 0, 90, 0 }, colour = 0x8A8468 },
          fuel_can { at = { 1.05, 1.1, -2.55 }, turn = { 0, 90, 0 }, colour = 0x4A5054 },
          loft { sides = 7, side = { 0, 1, 0 }, paint = cloth(0x7E7658, 0.03), path = {
              { -1.12, 1.64, -0.9, 0.08 }, { -1.12, 1.66, -0.8, 0.11 }, { -1.12, 1.66, 0.3, 0.11 }, { -1.12, 1.64, 0.4, 0.08 } } } },
    },
    top = { paint = plain,
        drum { radius = 0.78, height = 0.1, sides = 14, at = { 0, 1.58, 0.05 }, paint = STEEL, caps = false },
        stack { paint = turret, bevel = 0.025, rings = {
            plan(1.62, { { 0.58, 1.08 }, { 0.98, 0.3 }, { 0.94, -0.6 }, { 0.66, -1.2 } }),
            plan(2.24, { { 0.46, 0.95, 2.17 }, { 0.74, 0.26 }, { 0.72, -0.55 }, { 0.52, -1.08 } }) } },
        cupola { at = { -0.3, 2.24, -0.42 }, height = 0.22, paint = plain },
        box { size = { 0.38, 0.05, 0.48 }, bevel = 0.015, at = { 0.4, 2.26, -0.3 } },
        dome { radius = 0.13, height = 0.07, at = { 0.25, 2.23, 0.18 } },
        aerial { 0.4, 2.26, -0.9 },
        box { size = { 1.05, 0.42, 0.34 }, top = { 0.9, 0.9 }, bevel = 0.02, at = { 0, 1.95, -1.32 }, lost = true, paint = bolted },
        { mirror = true, last = 0,
          rod { from = { 0.68, 1.98, 0.55 }, to = { 0.8, 2.16, 0.72 }, radius = 0.04, sides = 6, copies = { 3, at = { 0.045, 0, -0.1 } } } },
        { bone = "cradle",
          box { size = { 0.86, 0.3, 0.46 }, top = { 0.55, 0.7 }, bevel = 0.03, at = add(cradle, { 0, 0, 0.14 }), turn = { 90, 0, 0 }, paint = bolted },
          lathe { at = cradle, turn = { 90, 0, 0 }, sides = 10, profile = { { 0.16, 0.25 }, { 0.125, 0.75 } } } },
        gun(cradle, armour(GREY, camouflage, fill { inside = { { -1, 0, 3.2 }, { 1, 3, 3.25 } }, colour = 0xE4E0D4 },
                           fill { inside = { { -1, 0, 3.32 }, { 1, 3, 3.37 } }, colour = 0xE4E0D4 }),
            { { 0.095, 0.2 }, { 0.088, 1.4, last = 0 }, { 0.072, 1.43 }, { 0.062, 2.66 }, { 0.115, 2.72, last = 1 }, { 0.115, 2.8, last = 0 },
              { 0.08, 2.83, last = 0 }, { 0.08, 2.88, last = 0 }, { 0.12, 2.91, last = 0 }, { 0.105, 3.02 } }),
    },
}
