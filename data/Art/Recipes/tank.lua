-- The allied tank: a sloping hull, a round cast turret, and all that its crew owns tied on behind.
include "common/tank"

local OLIVE = 0x667042
local camouflage = blotches { size = { 1.5, 1.2, 0.9 }, octaves = 2, seed = 4, cover = 0.33, soft = 0.03, colour = 0x4A4C30 }
local plain = armour(OLIVE, camouflage)
local function star(at, turn, size)
    return { decal { outline = STAR, size = size, at = at, turn = turn, colour = 0xE4E0CE, opacity = 0.9 },
             decal { outline = DISC, size = size * 1.08, line = size * 0.06, at = at, turn = turn, colour = 0xE4E0CE, opacity = 0.9 } }
end
local function number(x, turn) return decal { text = "A-27", size = 0.17, at = { x, 1.36, -1.3 }, turn = turn, colour = 0xE4E0CE, opacity = 0.85 } end

local hull = armour(OLIVE, camouflage,
    star({ 1.3, 1.36, 0.3 }, RIGHT, 0.36), star({ -1.3, 1.36, 0.3 }, LEFT, 0.36), number(1.3, RIGHT), number(-1.3, LEFT),
    star({ 0, 1.36, 1.9 }, { 55, 180, 0 }, 0.5),
    seam { size = { 1.7, 1.15 }, at = { 0, 1.6, -1.55 }, turn = TOP },
    seam { size = { 1.2, 0.4 }, at = { 0, 1.3, -2.45 }, turn = BACK }, BOLTS)
local turret = { armour(OLIVE, camouflage,
    fill(team { inside = { { -2, 1.86, -2 }, { 2, 2.12, 0.45 } } }),
    decal { text = "7", size = 0.19, at = { 0.9, 1.99, 0 }, turn = RIGHT, colour = 0xF0ECDC },
    decal { text = "7", size = 0.19, at = { -0.9, 1.99, 0 }, turn = LEFT, colour = 0xF0ECDC }),
    grain { size = 0.09, octaves = 2, vary = 0.04, raise = 0.004 } }
local fender = armour(OLIVE, camouflage, fill(team { inside = { { -2, 0, 2.05 }, { 2, 2, 2.35 } } }))

-- an egg with its blunt end forward and a bustle behind
local function egg(y, width, ahead, behind, lift)
    return each(16, function(i)
        local s, c = sin(i * 22.5), cos(i * 22.5)
        local function full(v) return v * math.max(math.abs(v), 0.001) ^ -0.22 end
        return { full(s) * width * (1 + 0.1 * math.min(c, 0)), y + math.max(-c, 0) ^ 2 * (lift or 0), 0.2 + full(c) * (c > 0 and ahead or behind) }
    end)
end

local cradle = { 0, 2, 1 }
return tank {
    gear = { colour = OLIVE, radius = 0.36, road = { 1.56, 0.78, 0, -0.78, -1.56 }, front = { 2.2, 0.7, 0.28 }, rear = { -2.2, 0.7, 0.28 }, top = 1.02 },
    turret = { 0, 1.6, 0.2 }, cradle = cradle, muzzle = { 0, 2, 3.55 }, hatch = { 0.36, 2.46, -0.08 }, exhaust = { 0.5, 0.95, -2.6 },
    hull = { paint = plain,
        extrusion { width = 1.76, bevel = 0.03, outline = { { -2.1, 0.38 }, { 1.9, 0.38 }, { 2.38, 0.7 }, { 2.44, 0.95 }, { 2.3, 1.12 }, { -2.4, 1.12 }, { -2.4, 0.75 } } },
        stack { paint = hull, bevel = 0.035, rings = {
            plan(1.1, { { 0.95, 2.34 }, { 1.4, 1.7 }, { 1.4, -2.25 }, { 1.15, -2.5 } }),
            plan(1.62, { { 0.8, 1.45 }, { 1.17, 1.05 }, { 1.17, -2.1 }, { 1, -2.28 } }) } },
        { mirror = true,
          extrusion { width = 0.6, at = { 1.17, 0, 0 }, paint = fender, outline = {
              { -2.62, 0.88 }, { -2.42, 1.12 }, { 2.35, 1.12 }, { 2.6, 0.96 }, { 2.66, 0.8 }, { 2.56, 0.93 }, { 2.34, 1.08 }, { -2.4, 1.08 } } },
          dome { radius = 0.27, height = 0.08, sides = 10, at = { 0.5, 1.61, 1.2 }, scale = { 1, 1, 0.8 } },
          box { size = { 0.16, 0.07, 0.07 }, at = { 0.5, 1.7, 1.3 }, paint = STEEL },
          lamp { at = { 0.88, 1.36, 2 }, lost = true },
          box { size = { 0.07, 0.16, 0.2 }, at = { 0.6, 0.78, 2.45 }, paint = STEEL },
          box { size = { 0.62, 0.04, 0.5 }, at = { 0.42, 1.63, -1.25 }, paint = GRILLE },
          drum { radius = 0.09, height = 0.04, at = { 1, 1.63, -0.9 } },
          rod { from = { 0.5, 1, -2.35 }, to = { 0.5, 0.92, -2.62 }, radius = 0.08, sides = 7, paint = RUST } },
        dome { radius = 0.17, height = 0.13, at = { 0.55, 1.34, 1.93 }, turn = { 58, 0, 0 } },
        rod { from = { 0.55, 1.42, 2 }, to = { 0.55, 1.42, 2.42 }, radius = 0.025, paint = STEEL },
        spare_links { count = 3, at = { -0.55, 1.45, 1.78 }, turn = { 30, 0, 0 }, scale = { 0.8, 1, 1 } },
        shovel { at = { 1.31, 1.33, -0.5 }, turn = { 0, 0, -66 } },
        loft { sides = 4, radius = 0.022, paint = STEEL, last = 0, path = {
            { -0.6, 0.85, 2.5 }, { -0.85, 1.2, 2.22 }, { -1.08, 1.5, 1.4 }, { -1.1, 1.65, 0.9 }, { -1.12, 1.65, -0.4 }, { -1.02, 1.65, -0.75 } } },
        { lost = true,
          rod { from = { -1.46, 1.22, -1.9 }, to = { -1.46, 1.22, 1.2 }, radius = 0.1, sides = 7, paint = wood(0x6A5238, 3), last = 1 },
          ammo_box { at = { -0.55, 1.62, -1.95 }, turn = { 0, 4, 0 } },
          fuel_can { at = { 0.75, 1.2, -2.5 }, turn = { 0, 90, 18 }, colour = 0x555E38, copies = { 2, at = { -0.38, 0, 0 } } },
          loft { sides = 8, side = { 0, 1, 0 }, paint = { TEAM_CLOTH, bricks { size = { 9, 0.34, 1 }, joint = 0.04, stagger = 0, shade = 0.08, raise = 0.02 } },
                 path = { { 0, 1.75, -1.98, 0.12 }, { 0.1, 1.76, -1.97, 0.15, 0.18 }, { 0.9, 1.76, -1.9, 0.15, 0.19 }, { 1, 1.75, -1.9, 0.12 } } },
          bag { at = { -0.1, 1.1, 2.26 }, turn = { 28, 4, 0 } }, bag { at = { -0.62, 1.12, 2.22 }, turn = { 30, -10, 3 }, scale = 0.9 } },
    },
    top = { paint = plain,
        drum { radius = 0.8, height = 0.12, sides = 14, at = { 0, 1.64, 0.2 }, paint = STEEL, caps = false },
        stack { paint = turret, smooth = 48, rings = {
            egg(1.68, 0.86, 0.82, 0.95, 0.05), egg(1.8, 0.95, 0.92, 1.25, 0.08), egg(2.1, 0.88, 0.86, 1.22), egg(2.29, 0.76, 0.68, 1.08), egg(2.36, 0.58, 0.5, 0.9) } },
        cupola { at = { 0.36, 2.34, -0.08 }, height = 0.16, paint = plain },
        dome { radius = 0.24, height = 0.06, sides = 10, at = { -0.38, 2.35, 0 }, scale = { 1, 1, 1.2 }, paint = armour(OLIVE, fill(team {})) },
        dome { radius = 0.12, height = 0.07, at = { 0, 2.35, 0.52 } },
        box { size = { 0.14, 0.09, 0.1 }, at = { -0.4, 2.37, 0.48 }, paint = STEEL },
        aerial { -0.42, 2.36, -0.62 },
        { lost = true,
          box { size = { 0.95, 0.32, 0.3 }, bevel = 0.03, at = { 0, 2.06, -1.14 } },
          bag { at = { 0.1, 2.2, -1.12 }, paint = cloth(0x77704A), scale = 0.85 },
          box { size = { 0.16, 0.32, 0.3 }, bevel = 0.05, smooth = 80, at = { -0.92, 2, -0.45 }, turn = { 0, 12, -8 }, paint = cloth(0x9C9266) } },
        { bone = "cradle",
          drum { radius = 0.27, height = 0.9, sides = 10, at = cradle, turn = { 0, 0, 90 }, paint = { plain, BOLTS } },
          lathe { at = cradle, turn = { 90, 0, 0 }, sides = 10, profile = { { 0.2, 0.15 }, { 0.16, 0.42 }, { 0.125, 0.6 } } },
          rod { from = { -0.28, 2, 1.2 }, to = { -0.28, 2, 1.5 }, radius = 0.022, paint = STEEL } },
        gun(cradle, plain, { { 0.1, 0.1 }, { 0.09, 1.2, last = 0 }, { 0.075, 1.24 }, { 0.068, 2.3 }, { 0.092, 2.36, last = 1 }, { 0.092, 2.52 } }),
    },
}
