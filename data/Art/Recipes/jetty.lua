-- A landing stage that leads towards +z into the water, and a rowing boat beside it. It begins where the shore
-- is a hand above the water.
include "common/props"

local grey = planks(0x86796A, 0.2)
local pole = { wood(0x5E5244, 2), fill { height = { 0.1, -0.6 }, colour = 0x2E3224, opacity = 0.7 } }
local hull = planks(0x6E4A34, 0.14)

seed(3)
local ribs = {}
for i, p in ipairs { { -1.75, 0.32, 0.12 }, { -1, 0.58, 0 }, { 0.2, 0.66, 0 }, { 1.2, 0.48, 0.06 }, { 1.95, 0.05, 0.3 } } do
    ribs[i] = { { -p[2], 0.5 + p[3] * 0.6, p[1] }, { -p[2] * 0.55, p[3], p[1] }, { p[2] * 0.55, p[3], p[1] }, { p[2], 0.5 + p[3] * 0.6, p[1] } }
end
return {
    atlas = { size = 512, reach = 0.6, ground = false },
    properties = { material = "wood" },
    levels = { { from = 60, smallest = 0.1 } },
    shapes = {
        { paint = grey, each(21, function(i)
            return box { size = { 1.7 + about(0.12), 0.07, 0.36 }, at = { about(0.04), 0.12 + about(0.012), i * 0.4 - 1 }, turn = { 0, about(2.5), 0 } }
        end) },
        beam { from = { 0.6, 0.02, -1 }, to = { 0.6, 0.02, 7.6 }, thick = 0.14, mirror = true, paint = pole },
        rod { from = { 0.85, -3.5, 1 }, to = { 0.85, 0.6, 1 }, radius = 0.1, sides = 6, mirror = true, copies = { 4, at = { 0, 0, 2.1 } }, paint = pole },
        { at = { 1.95, -0.35, 5.2 }, turn = { 0, 7, 0 },
          sheet { rows = ribs, paint = hull }, sheet { rows = ribs, paint = hull, back = true },
          box { size = { 1.2, 0.05, 0.26 }, at = { 0, 0.38, -0.6 }, copies = { 2, at = { 0, 0, 1.1 } }, paint = grey },
          rod { from = { 0.2, 0.45, -1.5 }, to = { 0.25, 0.42, 1.1 }, radius = 0.025, paint = wood(0x9A8464, 3), last = 0 } },
    },
}
