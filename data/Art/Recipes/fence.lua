-- One section of a rail fence, 2.4 long. The game moves its two ends to where its neighbours' are.
include "common/props"

local along, upright = wood(0x8A7C66, 1), wood(0x6E624E, 2)
seed(6)
return {
    bones = { { "Left_Bone", at = { -1.2, 0, 0 }, stretches = true }, { "Right_Bone", at = { 1.2, 0, 0 }, stretches = true } },
    atlas = { size = 256, reach = 0.35 },
    weather = weather(0.35),
    levels = { { from = 70, smallest = 0.15 } },
    properties = { material = "wood" },
    shapes = { bone = { "Left_Bone", "Right_Bone" },
        box { size = { 0.15, 1.75, 0.15 }, at = { -0.6, 0.35, 0 }, top = 0.8, paint = upright, turn = { about(3), about(10), about(2) } },
        box { size = { 0.15, 1.7, 0.15 }, at = { 0.6, 0.33, 0 }, top = 0.8, paint = upright, turn = { about(3), about(10), about(2) } },
        each(3, function(i)
            return box { size = { 2.44, 0.13, 0.05 }, at = { 0, 0.1 + 0.32 * i, 0.09 }, paint = along, turn = { about(3), 0, about(1.2) } }
        end),
    },
}
