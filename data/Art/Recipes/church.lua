-- A small church: a nave of rubble stone, and a tower in its western gable that is seen from everywhere.
include "common/building"
include "data:attrib/ebps/halvorn/church"

local size = { width = 6.4, length = 11, base = -1.4, eaves = 4.6, ridge = 8.2 }
local stone = masonry(0x9C927C, 0xC8BCA0, 0.3)
local dressed = { fill { colour = 0xC6BCA4, vary = 0.08 }, grain { size = 0.12, vary = 0.1, raise = 0.006 }, edges(0.03, 0.15) }
local panes = {
    fill { colour = 0x18202A }, bricks { size = { 0.16, 0.2, 0.16 }, stagger = 0, joint = 0.02, colour = 0x2A3A4C, other = 0x5A4A3A, shine = 1 },
}
local x, z = size.width / 2, size.length / 2
local tower = { side = 3.5, at = { 0, 0, 4 }, top = 12 }

-- Pointed, and looks towards +x.
local function lancet(t)
    local function arch(w, low, high)
        return { { -w, low }, { w, low }, { w, high - w * 1.5 }, { w * 0.6, high - w * 0.55 }, { 0, high }, { -w * 0.6, high - w * 0.55 }, { -w, high - w * 1.5 } }
    end
    local w, h = (t.width or 0.8) / 2, t.height or 2.3
    return with(t, { detail = 1.2,
        extrusion { outline = arch(w + 0.13, -0.12, h + 0.2), width = 0.14, paint = dressed },
        extrusion { outline = arch(w, 0, h), width = 0.2, paint = t.paint or panes },
    })
end
local louvres = { fill { colour = 0x14110E }, bricks { size = { 9, 0.2, 9 }, stagger = 0, joint = 0.07, colour = 0x5A4A38, raise = 0.03 } }
local sides = { 4, turn = { 0, 90, 0 } }

seed(12)
return building {
    markers = { fx_body = { at = { 0, 3, 0 } }, fx_smoke = { at = { 0, 2, 0 } }, chimney = { at = { 0, -3, 0 } },
                fx_nave = { at = { 0, 4, -3.5 } }, fx_tower = { at = { 0, 8, 4 } }, fx_spire = { at = { 0, 14, 4 } } },
    building = {
        faces = Bags.BuildingBag.faces,
        wall = substance { name = "stone", proud = 0.01, thickness = WALL_THICKNESS, paint = masonry(0x7C7464, 0xB0A68E, 0.15) },
        roof = LATHS,
    },
    shapes = {
        ruin(with(size, { paint = stone, debris = 0xB0A48A, roof = SLATES, eaves = 3.6 })),
        -- the stump of the tower
        { rubble = true, at = tower.at, detail = 0.6, paint = stone,
          each(4, function(i)
              local high = ({ 8.4, 6.1, 7.6, 4.9 })[i]
              return extrusion { width = 0.5, turn = { 0, i * 90, 0 }, at = { sin(i * 90 + 90) * 1.5, 0, cos(i * 90 + 90) * 1.5 },
                                 outline = { { -1.75, -1 }, { 1.75, -1 }, { 1.75, high - 1.2 }, { 1.1, high - 1.3 }, { 1, high - 0.4 }, { 0.2, high - 0.6 },
                                             { 0.1, high }, { -0.9, high - 0.1 }, { -1, high - 0.9 }, { -1.75, high - 0.8 } } }
          end) },
        { lost = true, panels = "outside",
          rooms(size, { 0.3 }),
          walls(with(size, { paint = stone })),
          roof(with(size, { paint = SLATES, crest = 0x5A5C60 })),
          { copies = { 2, turn = { 0, 180, 0 } },
            each(3, function(i) return lancet { at = { x + 0.01, 1.5, ({ -3.9, -1.3, 1.3 })[i] } } end) },
          { panels = false, paint = stone, copies = { 4, at = { 0, 0, 2.6 } }, last = 1,
            box { size = { 0.7, 4.6, 0.5 }, top = 0.75, at = { x + 0.2, 1.4, -5.2 }, mirror = true } } },
        { lost = true, panels = false, at = tower.at,
          box { size = { tower.side, tower.top + 1.4, tower.side }, at = { 0, tower.top / 2 - 0.7, 0 }, bevel = 0.05, paint = stone },
          box { size = { tower.side + 0.3, 0.2, tower.side + 0.3 }, at = { 0, 8.7, 0 }, paint = dressed, last = 1 },
          box { size = { tower.side + 0.4, 0.3, tower.side + 0.4 }, at = { 0, tower.top, 0 }, bevel = 0.05, paint = dressed },
          { copies = sides, lancet { at = { tower.side / 2, 9.2, 0 }, width = 0.9, height = 2, paint = louvres } },
          lancet { at = { 0, 5, tower.side / 2 }, turn = { 0, -90, 0 }, height = 1.9 },
          -- a spire of eight sides, and a cross
          lathe { sides = 8, at = { 0, tower.top + 0.1, 0 }, paint = SLATES, profile = { { 2, 0 }, { 1.5, 0.9 }, { 0.05, 5.4 } } },
          beam { from = { 0, tower.top + 5.3, 0 }, to = { 0, tower.top + 6.5, 0 }, thick = 0.09, paint = STEEL },
          beam { from = { -0.3, tower.top + 6.1, 0 }, to = { 0.3, tower.top + 6.1, 0 }, thick = 0.08, paint = STEEL },
          door { at = { 0, 0.2, tower.side / 2 }, colour = 0x5A3E28, lintel = dressed } },
    },
}
