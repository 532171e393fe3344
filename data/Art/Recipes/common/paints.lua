-- Paints that several models use. A paint is a list of layers, the lowest first.
include "common/words"

function cloth(colour, folds)
    return {
        fill { colour = colour, vary = 0.05 },
        grain { size = { 0.16, 0.1, 0.16 }, octaves = 3, vary = 0.11, raise = folds or 0.012 },
        grain { size = 0.02, octaves = 1, vary = 0.05 },
    }
end

-- Takes the player's colour, which a middle grey leaves as it is.
function team(t) return with({ colour = 0x727272, team = 1 }, t) end
TEAM_CLOTH = { fill(team {}), grain { size = 0.1, octaves = 2, vary = 0.12, raise = 0.012 } }

function leather(colour)
    return { fill { colour = colour, shine = 0.5 }, grain { size = 0.05, octaves = 2, vary = 0.18, raise = 0.003 } }
end

-- Rounds edges off and lightens them: it is what shows a shape from afar.
function edges(width, light) return fill { edge = { 0, width }, shade = light or 0.3, raise = -width * 0.3 } end

function painted(colour)
    return {
        fill { colour = colour, shine = 0.6, vary = 0.06 },
        grain { size = 0.4, vary = 0.09 },
        edges(0.03),
        blotches { edge = { 0, 0.05 }, size = 0.06, octaves = 2, cover = 0.24, opacity = 0.8, colour = 0x3A2E26, shine = 1 },
    }
end

STEEL = { fill { colour = 0x3B3C3E, shine = 1 }, grain { size = 0.1, octaves = 2, vary = 0.2 }, edges(0.02, 0.7) }
RUST = { fill { colour = 0x4A3A30 }, blotches { size = 0.12, soft = 0.3, colour = 0x7A4A2C }, edges(0.02) }
BLACK = { fill { colour = 0x151412 } }

-- Grain that runs along x, y or z.
function wood(colour, along)
    local size = { 0.035, 0.035, 0.035 }
    size[along or 1] = 0.7
    return {
        fill { colour = colour, vary = 0.14, shine = 0.1 },
        grain { size = size, octaves = 2, vary = 0.2, raise = 0.003 },
        edges(0.025, 0.2),
    }
end

function planks(colour, width, upright)
    return {
        fill { colour = 0x1E1812 },
        bricks { size = { 3.1, width, 1 }, stagger = 0.37, joint = 0.014, upright = upright, colour = colour, vary = 0.18, raise = 0.008 },
        grain { size = upright and { 0.04, 0.8, 0.04 } or { 0.8, 0.04, 0.8 }, octaves = 2, vary = 0.16, raise = 0.003 },
        edges(0.025, 0.2),
    }
end

function masonry(colour, other, size)
    return {
        fill { colour = 0x6B655A },
        cells { size = { size * 1.7, size, size * 1.7 }, joint = 0.025, colour = colour, other = other, vary = 0.1, raise = 0.022 },
        grain { size = 0.12, octaves = 2, vary = 0.12, raise = 0.008 },
    }
end

BRICK = {
    fill { colour = 0x8C8474 },
    bricks { size = { 0.28, 0.11, 1 }, joint = 0.02, colour = 0x74402E, other = 0x9E6444, raise = 0.01 },
    grain { size = 0.4, vary = 0.15 },
}

SACKING = {
    fill { colour = 0x8F7F5C, other = 0xB5A47C },
    grain { size = 0.13, octaves = 2, vary = 0.1, raise = 0.02 },
    blotches { size = 0.5, cover = 0.3, soft = 0.25, octaves = 2, colour = 0x6A5A40, opacity = 0.5 },
}

-- Mud up to a height, rain streaks on walls, dust on top and in corners.
function weather(mud)
    return {
        blotches { size = { 0.07, 1.3, 0.07 }, octaves = 2, up = { 0.5, 0.9 }, cover = 0.3, soft = 0.3, shade = -0.16 },
        blotches { size = 0.5, up = { 1, 0.5 }, cover = 0.3, soft = 0.35, colour = 0x9C8D70, opacity = 0.22, shine = 0 },
        blotches { size = 0.2, octaves = 2, hollow = { 0.6, 0.1 }, cover = 0.7, soft = 0.3, colour = 0x4A3C2A, opacity = 0.4, shine = 0 },
        blotches { size = 0.22, height = { -0.2 * mud, 1.4 * mud }, cover = 0.85, soft = 0.22, colour = 0x5C4A34, other = 0x8A7656,
                   opacity = 0.8, shine = 0, raise = 0.004 },
    }
end

BURNT_METAL = {
    fill { colour = 0x2B2724, opacity = 0.82 },
    blotches { size = 0.7, octaves = 5, cover = 0.4, soft = 0.25, colour = 0x5E3C28, other = 0x3A2A20, opacity = 0.8 },
    blotches { size = 0.4, up = { 1, 0.3 }, cover = 0.25, soft = 0.2, colour = 0x77716A, opacity = 0.6 },
    fill { edge = { 0, 0.04 }, shade = 0.4 },
}
SOOT = {
    fill { colour = 0x4A443C, opacity = 0.2 },
    blotches { size = { 1, 2, 1 }, height = { 3, -1.5 }, cover = 0.45, soft = 0.3, colour = 0x1C1917, opacity = 0.75 },
}
