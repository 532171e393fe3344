-- A field gate between two posts. The leaf is a part of its own, on a bone at its hinges.
include "common/props"

local along, upright = wood(0x8C7A5E, 1), wood(0x6E5E48, 2)
return {
    bones = { { "posts", at = { 0, 0, 0 } }, { "leaf", parent = "posts", at = { -1.5, 0, 0 } } },
    atlas = { size = 256, reach = 0.4 },
    weather = weather(0.35),
    properties = { material = "wood" },
    markers = { hinge = { bone = "posts", at = { -1.5, 0.7, 0 } } },
    shapes = {
        { part = "posts", bone = "posts", mirror = true,
          box { size = { 0.22, 2.1, 0.22 }, at = { 1.64, 0.45, 0 }, bevel = 0.025, paint = upright },
          box { size = { 0.28, 0.12, 0.28 }, top = 0.2, at = { 1.64, 1.56, 0 }, paint = upright } },
        { part = "leaf", bone = "leaf", paint = along,
          box { size = { 2.9, 0.11, 0.035 }, at = { 0, 0.25, 0 }, copies = { 5, at = { 0, 0.25, 0 } } },
          box { size = { 0.1, 1.25, 0.08 }, at = { 1.43, 0.75, 0 }, mirror = true, paint = upright },
          box { size = { 3, 0.1, 0.035 }, at = { 0, 0.75, 0.035 }, turn = { 0, 0, 19.5 } },
          box { size = { 0.6, 0.05, 0.1 }, at = { -1.26, 0.25, 0 }, copies = { 2, at = { 0, 1, 0 } }, paint = RUST } },
    },
}
