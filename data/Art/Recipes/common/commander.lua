-- A man in a hatch, from the hips upwards. The game welds his marker "seat" to the tank's "commander".
include "common/man"

local function looking(around, breath)
    return {
        spine = { turn = { 3 + breath, around * 0.2, 0 } }, chest = { turn = { 2, around * 0.2, 0 } },
        head = { turn = { -4, around * 0.6, 0 } },
        hand_l = { at = { -0.25, 1.12, 0.22 }, bend = { -1, -0.3, -0.6 } }, hand_r = { at = { 0.25, 1.12, 0.22 }, bend = { 1, -0.3, -0.6 } },
    }
end

function commander(colour, cap)
    local tunic = { cloth(colour), band(1.03, 1.09, { colour = 0x3A2A1E }), fill(team { height = { 1.49, 1.48 } }) }
    return {
        bones = MAN_BONES,
        atlas = { size = 256, reach = 0.35, shade = 0.65, ground = false },
        material = { soldierLight = 1 },
        levels = { { from = 30, smallest = 0.04 } },
        markers = { seat = { at = { 0, 1.05, 0 } } },
        states = { Posture = POSTURES },
        shapes = {
            upper_body(tunic, cloth(colour)),
            { bone = "head", cap, drum { radius = 0.04, height = 0.03, sides = 6, at = { 0.092, 1.66, 0 }, turn = { 0, 0, 90 }, mirror = true, paint = BLACK } },
            box { size = { 0.11, 0.1, 0.045 }, at = { 0, 1.3, 0.165 }, bone = "chest", paint = STEEL },
        },
        animations = { watch = { seconds = 9, loop = true, rate = 6, keys = {
            { 0, looking(0, 0) }, { 0.2, looking(4, 2) }, { 0.3, looking(55, 0) }, { 0.45, looking(50, 2) },
            { 0.6, looking(-10, 0) }, { 0.7, looking(-55, 2) }, { 0.88, looking(-48, 0) } } } },
        motions = { { "watch", anywhere = true } },
    }
end
