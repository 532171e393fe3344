-- Merged into the soldiers by their .abp files; their bone "weapon" carries it by the grip.
include "common/paints"

return {
    bones = { { "weapon", at = { 0, 0, 0 } } },
    enlarge = LARGER_THAN_LIFE,
    atlas = { size = 128, reach = 0.1, ground = false },
    material = { soldierLight = 1 },
    levels = { { from = 30, smallest = 0.03 } },
    markers = { fx_muzzle = { bone = "weapon", at = { 0, 0.03, 0.84 } } },
    shapes = { part = "rifle", paint = STEEL,
        extrusion { width = 0.045, paint = wood(0x6A4024, 3), outline = {
            { -0.3, -0.095 }, { -0.3, 0.025 }, { -0.1, 0.012 }, { -0.04, 0.025 }, { 0.62, 0.03 }, { 0.62, -0.005 }, { 0.02, -0.035 }, { -0.08, -0.035 } } },
        rod { from = { 0, 0.03, -0.03 }, to = { 0, 0.03, 0.84 }, radius = 0.015 },
        box { size = { 0.03, 0.06, 0.09 }, at = { 0, -0.055, 0.09 } },
        box { size = { 0.052, 0.058, 0.025 }, at = { 0, 0.015, 0.5 }, last = 0 },
        rod { from = { 0, 0.04, 0.02 }, to = { 0.055, 0.02, 0.02 }, radius = 0.009, sides = 3 },
        loft { sides = 3, radius = { 0.012, 0.005 }, caps = false, paint = leather(0x4A3622), last = 0,
               path = { { 0, -0.07, -0.2 }, { 0, -0.14, 0.02 }, { 0, -0.12, 0.26 }, { 0, -0.01, 0.5 } } },
    },
}
