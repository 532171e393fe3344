-- A half-timbered cottage under a steep roof of tiles, with a woodshed.
include "common/building"
include "data:attrib/ebps/halvorn/house"

local size = { width = 4.8, length = 6.2, base = 0.5, eaves = 2.9, ridge = 5.3 }
local stone = masonry(0x7E786A, 0xA49C88, 0.26)
local plaster = {
    BRICK,
    blotches { size = 0.9, octaves = 4, cover = 0.9, soft = 0.03, colour = 0xDCD0B4, thick = true, raise = 0.02 },
    grain { size = 0.7, vary = 0.07 }, grain { size = 0.07, octaves = 2, vary = 0.03, raise = 0.003 },
}
local x, z = size.width / 2, size.length / 2
local function timber(from, to) return beam { from = from, to = to, thick = 0.16, side = { 0.01, 0, 1 } } end
local function side_timber(y0, z0, y1, z1) return beam { from = { x - 0.04, y0, z0 }, to = { x - 0.04, y1, z1 }, thick = 0.16 } end
local function gable_timber(x0, y0, x1, y1) return timber({ x0, y0, z - 0.04 }, { x1, y1, z - 0.04 }) end
local twice = { 2, turn = { 0, 180, 0 } }

seed(3)
return building {
    markers = { fx_body = { at = { 0, 2, 0 } }, fx_smoke = { at = { 0, 1.5, 0 } }, chimney = { at = { 0.5, 6.5, -1.4 } } },
    building = {
        faces = Bags.BuildingBag.faces,
        wall = substance { name = "brick", proud = 0.01, thickness = WALL_THICKNESS, paint = BRICK },
        roof = LATHS,
        fittings = {
            fitting("house_door", { at = { x, 0.45, 1.2 }, turn = { 0, 90, 0 } }),
            fitting("house_shutters", { at = { 0, 1.75, z } }),
            fitting("house_shutters", { at = { 0, 1.75, -z }, turn = { 0, 180, 0 } }),
            fitting("house_shutters", { at = { x, 1.75, -1.1 }, turn = { 0, 90, 0 } }),
            fitting("house_shutters", { at = { -x, 1.75, 1.1 }, turn = { 0, -90, 0 } }),
        },
    },
    shapes = {
        ruin(with(size, { paint = plaster, debris = 0xA05C3C, roof = TILES })),
        box { size = { size.width + 0.2, 2.2, size.length + 0.2 }, at = { 0, -0.5, 0 }, bevel = 0.05, paint = stone, detail = 0.8 },
        { lost = true, panels = "outside",
          rooms(size, { 0.66 }),
          walls(with(size, { paint = plaster })),
          roof(with(size, { paint = TILES, crest = 0x9A5A3C })),
          chimney { at = { 0.5, 6.1, -1.4 }, height = 1.8, paint = BRICK },
          { paint = TIMBER, copies = twice, last = 1,
            side_timber(0.68, -z, 0.68, z), side_timber(2.75, -z, 2.75, z),
            each(5, function(i) local at = ({ -3.06, -2.3, 0.1, 2.3, 3.06 })[i] return side_timber(0.6, at, 2.8, at) end),
            side_timber(0.7, -3, 2.7, -2.3), side_timber(0.7, 3, 2.7, 2.3),
            gable_timber(-x, 0.68, x, 0.68), gable_timber(-x, 2.85, x, 2.85), gable_timber(-1, 4.3, 1, 4.3), gable_timber(0, 4.3, 0, 5.2),
            { mirror = true, gable_timber(1.2, 0.7, 1.2, 2.8), gable_timber(2.3, 0.7, 1.25, 2.8), gable_timber(0.55, 2.9, 0.55, 4.3),
              gable_timber(1.6, 2.9, 0.6, 4.1) } },
          { copies = twice,
            window { at = { 0, 1.75, z } }, window { at = { 0, 3.55, z }, width = 0.6, height = 0.7 },
            window { at = { x, 1.75, -1.1 }, turn = { 0, 90, 0 } } },
          door { at = { x, 0.45, 1.2 }, turn = { 0, 90, 0 } },
          -- a dormer
          { at = { 1.25, 0, 0.6 }, turn = { 0, 90, 0 },
            walls { width = 1.15, length = 1.5, base = 3.2, eaves = 4.25, ridge = 4.7, paint = planks(0x6A523A, 0.16) },
            { roof { width = 1.15, length = 1.5, eaves = 0, ridge = 0.45, paint = TILES, crest = 0x9A5A3C }, at = { 0, 4.33, 0 }, scale = 0.8 },
            window { at = { 0, 3.9, 0.75 }, width = 0.6, height = 0.55 } },
          -- the woodshed
          { at = { -x - 0.6, 0, -1.2 }, panels = false,
            box { size = { 1.5, 0.06, 2.9 }, at = { 0, 2.05, 0 }, turn = { 0, 0, 18 }, paint = planks(0x6E6254, 0.22) },
            beam { from = { -0.55, -1, -1.3 }, to = { -0.55, 1.85, -1.3 }, thick = 0.12, copies = { 2, at = { 0, 0, 2.6 } }, paint = TIMBER },
            box { size = { 0.9, 2.2, 2.3 }, at = { 0.1, 0.2, 0 }, bevel = 0.12, paint = {
                fill { colour = 0x1E160E }, cells { size = { 3, 0.17, 0.17 }, joint = 0.03, colour = 0x8A6A42, other = 0xC4A470, raise = 0.03 } } } } },
        barrel { at = { x + 0.45, -0.1, -2.7 }, colour = 0x5E4A34, lost = true },
    },
}
