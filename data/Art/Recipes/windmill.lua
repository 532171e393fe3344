-- A whitewashed tower mill whose sails turn.
include "common/building"

local stone = masonry(0xA89E86, 0xCCC2A8, 0.28)
local lime = { stone, blotches { size = 1.1, octaves = 4, cover = 0.86, soft = 0.04, colour = 0xDCD6C6, thick = true, raise = 0.01 }, grain { size = 0.8, vary = 0.07 } }
local linen = { fill { colour = 0xC8BC9C, vary = 0.06 }, grain { size = { 0.5, 0.12, 0.12 }, vary = 0.12, raise = 0.01 },
                blotches { size = 0.7, cover = 0.25, soft = 0.2, colour = 0x8A7C60, opacity = 0.6 } }
local lattice = wood(0x5E4A34, 2)
local HUB = 8.9

-- Along +y, seen from +x.
local function sail()
    return { paint = lattice,
        beam { from = { 0, 0, 0 }, to = { 0, 6.2, 0 }, thick = 0.2 },
        beam { from = { 0, 1.2, -1.25 }, to = { 0, 6.1, -1.25 }, thick = 0.08 },
        beam { from = { 0, 1.2, 0.1 }, to = { 0, 1.2, -1.25 }, thick = 0.07, copies = { 9, at = { 0, 0.61, 0 } }, last = 1 },
        box { size = { 0.03, 3.4, 1.15 }, at = { 0.05, 4.35, -0.66 }, paint = linen } }
end

seed(9)
return {
    bones = { { "tower", at = { 0, 0, 0 } }, { "sails", parent = "tower", at = { 2.75, HUB, 0 } } },
    atlas = { size = 1024, reach = 1.2, shade = 0.55 },
    weather = weather(0.6),
    levels = { { from = 80, smallest = 0.1 }, { from = 150, smallest = 0.2 } },
    properties = { material = "stone" },
    animations = { turn = { seconds = 22, even = true, loop = true, keys = each(8, function(i)
        return { (i - 1) / 8, { sails = { turn = { (i - 1) * 45, 0, 0 } } } }
    end) } },
    motions = { { "turn" } },
    shapes = {
        lathe { sides = 12, paint = lime, profile = { { 3.1, -1.5 }, { 2.95, 0.2 }, { 2.1, 7.8 } } },
        lathe { sides = 12, paint = wood(0x6A523A, 2), profile = { { 2.1, 7.75 }, { 2.35, 7.8 }, { 2.35, 8.2 } } },
        lathe { sides = 12, paint = planks(0x5A4632, 0.2, true), profile = { { 2.35, 8.2 }, { 2.2, 9.1 }, { 1.5, 10.2 }, { 0.5, 10.9 }, { 0, 11 } } },
        door { at = { 2.85, 0.1, 0 }, turn = { 0, 90, 0 }, colour = 0x7A3E2C },
        window { at = { 2.4, 4.6, 0 }, turn = { 0, 90, 0 }, width = 0.7, height = 0.9 },
        window { at = { 0, 3, 2.66 }, width = 0.7, height = 0.9 }, window { at = { 0, 5.6, -2.36 }, turn = { 0, 180, 0 }, width = 0.7, height = 0.9 },
        -- the tail pole, by which the cap is turned into the wind
        beam { from = { -2, 8.4, 0 }, to = { -5.2, 0.4, 0 }, thick = 0.18, paint = lattice },
        beam { from = { -1.4, 8.4, 1.6 }, to = { -5, 0.9, 0.1 }, thick = 0.12, paint = lattice, last = 1 },
        beam { from = { -1.4, 8.4, -1.6 }, to = { -5, 0.9, -0.1 }, thick = 0.12, paint = lattice, last = 1 },
        beam { from = { 1, HUB, 0 }, to = { 2.8, HUB, 0 }, thick = 0.4, paint = lattice },
        { bone = "sails", at = { 2.75, HUB, 0 }, turn = { 18, 0, 0 },
          drum { radius = 0.36, height = 0.5, turn = { 0, 0, 90 }, sides = 8, paint = STEEL },
          { copies = { 4, turn = { 90, 0, 0 } }, sail() } },
    },
}
