-- A jagged piece of no certain stuff: the effects that throw it give it its colour.
include "common/words"

return {
    folder = "art\\fx",
    shader = "fxmesh",
    atlas = { size = 64, reach = 0.2, ground = false },
    shapes = {
        paint = {
            fill { colour = 0xB0B0B0 },
            grain { size = 0.3, octaves = 3, vary = 0.35 },
            fill { edge = { 0, 0.06 }, shade = 0.3 },
        },
        rock { size = { 1.3, 0.45, 0.8 }, cells = 2, seed = 3, cuts = 9 },
    },
}
