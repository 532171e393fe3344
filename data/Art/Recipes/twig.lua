-- Litter. The ground that it lies on tints it.
include "common/words"

return {
    folder = "art\\models\\litter",
    shader = "model_litter",
    atlas = { size = 64, reach = 0.1 },
    shapes = {
        paint = { fill { colour = 0x6A5640 }, grain { size = 0.08, octaves = 2, vary = 0.3 } },
        loft { sides = 4, radius = 0.03, path = { { 0, 0.02, -0.55 }, { 0.07, 0.06, -0.05 }, { -0.03, 0.03, 0.55 } } },
        loft { sides = 3, radius = 0.018, path = { { 0.06, 0.05, -0.08 }, { 0.2, 0.1, 0.12 }, { 0.34, 0.06, 0.22 } } },
    },
}
