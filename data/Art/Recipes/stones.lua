-- Litter. The ground that it lies on tints it.
include "common/words"

return {
    folder = "art\\models\\litter",
    shader = "model_litter",
    atlas = { size = 64, reach = 0.1 },
    shapes = {
        paint = { fill { colour = 0x67635B }, grain { size = 0.08, octaves = 2, vary = 0.25 } },
        rock { size = { 0.36, 0.22, 0.28 }, cells = 1, seed = 5, cuts = 4 },
        rock { size = { 0.2, 0.14, 0.17 }, at = { 0.34, 0, 0.12 }, turn = { 0, 40, 0 }, cells = 1, seed = 8, cuts = 4 },
        rock { size = { 0.14, 0.1, 0.13 }, at = { -0.15, 0, 0.36 }, turn = { 0, 10, 0 }, cells = 1, seed = 2, cuts = 3 },
    },
}
