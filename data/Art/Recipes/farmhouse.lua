-- Two floors of rubble stone under slates.
include "common/building"
include "data:attrib/ebps/halvorn/farmhouse"

local size = { width = 4.9, length = 6.4, base = -1.6, eaves = 4.7, ridge = 6.6 }
local stone = masonry(0x988E78, 0xC2B69A, 0.24)
local dressed = { fill { colour = 0xBEB49C, vary = 0.1 }, grain { size = 0.12, vary = 0.1, raise = 0.006 }, edges(0.03, 0.15) }
local ivy = {
    blotches { size = 1.1, octaves = 4, seed = 5, height = { 0, 5.5 }, inside = { { -9, -9, -9 }, { 9, 9, -1.2 } }, cover = 0.6, soft = 0.04,
               colour = 0x2E4220, other = 0x56702E, raise = 0.04 },
}
local x, z, blue = size.width / 2, size.length / 2, 0x54708A
local twice = { 2, turn = { 0, 180, 0 } }
local function opening(t) return window(with({ shutters = blue, lintel = dressed }, t)) end

seed(8)
return building {
    markers = { fx_body = { at = { 0, 2.5, 0 } }, fx_smoke = { at = { 0, 1.5, 0 } }, chimney = { at = { 0, 7.9, 2.75 } } },
    building = {
        faces = Bags.BuildingBag.faces,
        wall = substance { name = "stone", proud = 0.01, thickness = WALL_THICKNESS, paint = masonry(0x7C7464, 0xB0A68E, 0.15) },
        roof = LATHS,
        fittings = {
            fitting("farmhouse_door", { at = { x, 0.2, 0 }, turn = { 0, 90, 0 } }),
            fitting("farmhouse_shutters", { at = { 0, 1.5, z } }),
            fitting("farmhouse_shutters", { at = { 0, 1.5, -z }, turn = { 0, 180, 0 } }),
            fitting("farmhouse_shutters", { at = { x, 1.5, 1.75 }, turn = { 0, 90, 0 } }),
            fitting("farmhouse_shutters", { at = { x, 1.5, -1.75 }, turn = { 0, 90, 0 } }),
            fitting("farmhouse_shutters", { at = { -x, 1.5, 1.75 }, turn = { 0, -90, 0 } }),
            fitting("farmhouse_shutters", { at = { -x, 1.5, -1.75 }, turn = { 0, -90, 0 } }),
        },
    },
    shapes = {
        ruin(with(size, { paint = stone, debris = 0xB0A48A, roof = SLATES, eaves = 3.8 })),
        { lost = true, panels = "outside",
          rooms(size, { 0.3, 2.6 }),
          walls(with(size, { paint = { stone, ivy } })),
          roof(with(size, { paint = SLATES, crest = 0x8A5A40 })),
          chimney { at = { 0, 7.5, z - 0.5 }, height = 1.7, paint = stone },
          chimney { at = { 0, 7.3, 0.5 - z }, height = 1.5, paint = BRICK },
          -- corner stones
          { copies = twice, paint = dressed, last = 1, share = true, { mirror = true,
            box { size = { 0.6, 0.34, 0.34 }, at = { x - 0.27, 0.2, z - 0.14 }, copies = { 6, at = { 0, 0.76, 0 } } },
            box { size = { 0.34, 0.34, 0.6 }, at = { x - 0.14, 0.58, z - 0.27 }, copies = { 6, at = { 0, 0.76, 0 } } } } },
          { copies = twice,
            opening { at = { 0, 3.7, z } }, window { at = { 0, 1.5, z }, lintel = dressed }, window { at = { 0, 5.4, z }, width = 0.45, height = 0.5, lintel = dressed },
            { turn = { 0, 90, 0 },
              window { at = { -1.75, 1.5, x }, lintel = dressed, copies = { 2, at = { 3.5, 0, 0 } } },
              opening { at = { -1.75, 3.55, x }, height = 0.9, copies = { 3, at = { 1.75, 0, 0 } } },
              rod { from = { -z - 0.3, 4.47, x + 0.42 }, to = { z + 0.3, 4.47, x + 0.42 }, radius = 0.06, paint = STEEL },
              loft { sides = 5, radius = 0.045, paint = STEEL, side = { 1, 0, 0 },
                     path = { { 2.75, 4.45, x + 0.42 }, { 2.75, 4.05, x + 0.08 }, { 2.75, -1, x + 0.08 } } } } },
          { turn = { 0, 90, 0 },
            door { at = { 0, 0.2, x }, lintel = dressed },
            box { size = { 1.8, 0.07, 1 }, at = { 0, 2.62, x + 0.42 }, turn = { 24, 0, 0 }, paint = SLATES },
            beam { from = { 0.72, 1.9, x }, to = { 0.72, 2.45, x + 0.65 }, thick = 0.08, mirror = true, paint = TIMBER } },
          crate { size = { 0.8, 0.7, 0.7 }, at = { -x - 0.5, -0.08, 0.3 }, turn = { 0, 80, 0 }, panels = false } },
    },
}
