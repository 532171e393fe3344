-- Litter. The ground that it lies on tints it.
include "common/words"

-- Rounded by the river; few triangles, as there are thousands.
local function pebble(t)
    local r, h = t.radius, t.height
    return lathe(with({ sides = 5, smooth = 70, profile = { { r * 0.9, -0.03 }, { r, h * 0.4 }, { r * 0.5, h * 0.9 }, { 0, h } } }, t))
end
return {
    folder = "art\\models\\litter",
    shader = "model_litter",
    atlas = { size = 64, reach = 0.1, shade = 0.4 },
    shapes = {
        paint = { fill { colour = 0x918B7F }, grain { size = 0.08, octaves = 2, vary = 0.25 }, fill { height = { 0.04, -0.02 }, shade = -0.3 } },
        pebble { radius = 0.18, height = 0.17, scale = { 1.15, 1, 0.8 }, turn = { 8, 20, 5 } },
        pebble { radius = 0.1, height = 0.1, at = { 0.34, 0, 0.12 }, scale = { 0.85, 1, 1.2 }, turn = { 0, 40, -8 } },
        pebble { radius = 0.07, height = 0.07, at = { -0.15, 0, 0.36 }, turn = { 0, 10, 0 } },
    },
}
