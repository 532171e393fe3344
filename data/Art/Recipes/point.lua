-- A supply point: stores around a pole, whose flag rises as the point is taken.
include "common/props"

local LOW, HIGH = 3, 5.6
seed(2)
return {
    bones = { { "ground", at = { 0, 0, 0 } }, { "flag", parent = "ground", at = { 0, LOW, 0 } } },
    enlarge = 1.2,
    atlas = { size = 512, reach = 0.7, shade = 0.55 },
    pictures = { flag = FLAG_PICTURE },
    weather = weather(0.3),
    levels = { { from = 50, smallest = 0.1 } },
    properties = { material = "wood" },
    markers = { fx_body = { at = { 0, 1, 0 } } },
    variables = { Capture = { 0, 1 } },
    states = { Owned = { "False", "True" } },
    events = { "Captured" },
    behaviours = { { start = "signal", when = { "Captured" } } }, -- a rocket greets the new flag
    animations = {
        wave = FLAG_WAVE,
        hoist = { seconds = 1, even = true, rate = 1, keys = { { 0, {} }, { 1, { flag = { move = { 0, HIGH - LOW, 0 } } } } } },
    },
    motions = { { "wave" }, { "hoist", time = "Capture", hold = true } },
    shapes = {
        lathe { sides = 7, paint = painted(0xD0CCBC), last = 1, profile = {
            { 0.06, -0.4 }, { 0.04, 5.75 }, { 0.085, 5.82, last = 0 }, { 0.075, 5.9, last = 0 }, { 0, 5.95 } } },
        rod { from = { 0.1, 1.1, 0 }, to = { 0.05, 5.7, 0 }, radius = 0.009, sides = 3, paint = cloth(0xC0B490), last = 0 },
        { flag(1.8, 1.15), bone = "flag", at = { 0.05, LOW, 0 } },
        rock { size = { 0.9, 0.7, 0.9 }, seed = 3, cells = 3, paint = masonry(0x7E786A, 0xA49C88, 0.18) },
        sandbags(1.45, 110, 250, 3),
        crate { size = { 1, 0.85, 0.8 }, at = { -0.85, -0.05, 0.35 }, turn = { 0, 70, 0 } },
        crate { size = { 0.65, 0.55, 0.55 }, at = { -0.82, 0.79, 0.3 }, turn = { 0, 40, 0 } },
        barrel { at = { 0.85, -0.05, 0.1 }, colour = 0x8A3A28 },
        barrel { at = { 0.7, -0.05, 0.72 }, colour = 0x5A643C },
        ammo_box { at = { -0.1, -0.02, 1.1 }, turn = { 0, 12, 0 } },
        ammo_box { at = { -0.12, 0.25, 1.08 }, turn = { 0, -6, 0 } },
        fuel_can { at = { 0.35, -0.02, -0.7 }, turn = { 0, 20, 0 }, colour = 0x555E38, copies = { 3, at = { -0.22, 0, 0 } } },
    },
}
