-- The allies sit in a hut of corrugated iron.
include "common/camp"

local OLIVE = 0x5C6446
local function arch(z, radius)
    return each(13, function(i)
        local angle = (math.min(math.max(i, 2), 12) - 7) * 18
        return { sin(angle) * radius, (i == 1 or i == 13) and -0.5 or 0.75 + cos(angle) * radius, z }
    end)
end
local boards = planks(0x94784E, 0.22, true)
local iron = {
    corrugated(OLIVE),
    blotches { size = { 2.2, 2.2, 1.2 }, octaves = 2, seed = 3, cover = 0.3, soft = 0.04, colour = 0x4A4E34, opacity = 0.7 },
    fill(team { inside = { { -9, 0, 1.5 }, { 9, 9, 2.15 } }, opacity = 0.95 }),
    fill(team { inside = { { -9, 0, -3.45 }, { 9, 9, -2.8 } }, opacity = 0.95 }),
    decal { outline = STAR, size = 2, at = { 0, 3, -0.6 }, turn = TOP, depth = 1, colour = 0xC8C4B0, opacity = 0.8 },
    decal { outline = DISC, size = 2.2, line = 0.12, at = { 0, 3, -0.6 }, turn = TOP, depth = 1, colour = 0xC8C4B0, opacity = 0.8 },
}

return headquarters {
    colour = 0x5A643C, canvas = 0x8E8860, ruin = boards, roof = corrugated(OLIVE), chimney = { -1.3, 4.1, -2.2 },
    building = {
        sheet { rows = { arch(2.4, 2.45), arch(-3.7, 2.45) }, paint = iron },
        sheet { rows = { arch(-3.7, 2.43), arch(2.4, 2.43) }, paint = BLACK, detail = 0.1 },
        stack { rings = { arch(-3.5, 2.4), arch(2.2, 2.4) }, paint = boards },
        door { at = { 0, 0.1, 2.22 }, colour = 0x5A643C },
        window { at = { 1.4, 1.5, 2.22 }, width = 0.65, height = 0.7, mirror = true },
        window { at = { 0.9, 1.5, -3.52 }, turn = { 0, 180, 0 }, width = 0.8, height = 0.7, mirror = true },
        box { size = { 1.3, 0.42, 0.06 }, at = { 0, 2.62, 2.27 }, detail = 1.5,
              paint = { painted(0xDAD4BE), decal { text = "HQ", size = 0.27, at = { 0, 2.62, 2.3 }, turn = FRONT, colour = 0x24221E } } },
        lathe { at = { -1.3, 2.5, -2.2 }, paint = RUST, profile = { { 0.1, 0 }, { 0.1, 1.35 }, { 0.2, 1.4 }, { 0, 1.55 } } },
        box { size = { 1.3, 0.08, 2.6 }, at = { 0, 0.03, 4.1 }, paint = planks(0x7E6A4C, 0.24) },
        { turn = { 0, 90, 0 }, each(3, function(course)
            return bag { at = { -1.7 + course % 2 * 0.3, course * 0.175 - 0.2, -2.6 }, copies = { 9 - course, at = { 0.6, 0, 0 } }, detail = 0.8 }
        end) },
    },
}
