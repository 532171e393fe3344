-- Parts of houses, and what is left of them. Windows and doors look towards +z from their own origin.
include "common/props"

local lichen = blotches { size = 0.7, octaves = 4, cover = 0.28, soft = 0.25, colour = 0x56543A, other = 0x3A3E2A, opacity = 0.6 }
TILES = {
    fill { colour = 0x2A1A14 },
    bricks { size = { 0.26, 0.34, 1 }, stagger = 0, joint = 0.022, slope = 1.5, arch = 1.6, colour = 0x7A4432, other = 0xA06648, raise = 0.018, shine = 0.3 },
    grain { size = 1.4, vary = 0.16 }, lichen,
}
SLATES = {
    fill { colour = 0x1A1C20 },
    bricks { size = { 0.32, 0.25, 1 }, joint = 0.02, slope = 2, colour = 0x42474E, other = 0x64686C, raise = 0.01, shine = 0.4 },
    grain { size = 1.4, vary = 0.14 }, lichen,
}
function corrugated(colour)
    return {
        fill { colour = colour, shade = -0.4, shine = 0.7 },
        bricks { size = { 1.1, 1.8, 1 }, stagger = 0, joint = 0.02, colour = colour, vary = 0.12, upright = true },
        bricks { size = { 0.16, 99, 1 }, joint = 0.07, arch = 3, shade = 0.14, raise = 0.006, upright = true },
        blotches { size = { 0.9, 0.9, 0.3 }, octaves = 4, cover = 0.2, soft = 0.2, colour = 0x74482C, opacity = 0.75, shine = 0 },
    }
end
TIMBER = wood(0x4A3626, 2)
CHARRED = { fill { colour = 0x221C18 }, grain { size = 0.1, vary = 0.4, raise = 0.01 } }

local glass = { fill { colour = 0x1C262E, other = 0x36444E, shine = 1 } }
local frame = painted(0xD8D2C0)
local sill = { fill { colour = 0x9A9486 }, grain { size = 0.1, vary = 0.12 }, edges(0.03) }

local function shutter(colour, w, h)
    return box { size = { w / 2, h, 0.04 }, at = { w * 0.76, 0, 0.07 }, turn = { 0, -9, 0 },
                 paint = { planks(colour, 0.13, true), fill { edge = { 0.04, 0.05 }, shade = -0.15, raise = 0.01 } } }
end

function window(t)
    local w, h = t.width or 0.8, t.height or 1.05
    return with(t, { detail = 1.3,
        box { size = { w, h, 0.06 }, paint = { glass, fill { edge = { 0.055, 0.065 }, colour = 0xD8D2C0, raise = 0.02, shine = 0.2 } } },
        box { size = { 0.045, h, 0.09 }, paint = frame, last = 1 },
        box { size = { w, 0.04, 0.085 }, at = { 0, h * 0.15, 0 }, paint = frame, last = 1 },
        box { size = { w + 0.2, 0.08, 0.24 }, at = { 0, -h / 2 - 0.04, 0 }, paint = sill },
        box { size = { w + 0.3, 0.16, 0.1 }, at = { 0, h / 2 + 0.08, 0 }, paint = t.lintel or TIMBER },
        t.shutters and with(shutter(t.shutters, w, h), { mirror = true }) or {},
    })
end

local function leaf(colour)
    return { box { size = { 1, 2, 0.06 }, at = { 0, 1, 0.02 }, paint = planks(colour, 0.17, true) },
             box { size = { 0.6, 0.05, 0.09 }, at = { -0.2, 0.45, 0.02 }, copies = { 2, at = { 0, 1.1, 0 } }, paint = STEEL, last = 0 } }
end

-- Without a colour it has no leaf: that is then a fitting.
function door(t)
    return with(t, { detail = 1.3,
        t.colour and leaf(t.colour) or box { size = { 1, 2, 0.02 }, at = { 0, 1, 0 }, paint = BLACK, detail = 0.2 },
        box { size = { 0.15, 2.05, 0.18 }, at = { 0.57, 1.02, 0 }, mirror = true, paint = t.lintel or TIMBER },
        box { size = { 1.5, 0.2, 0.2 }, at = { 0, 2.12, 0 }, paint = t.lintel or TIMBER },
        box { size = { 1.5, 1.2, 0.7 }, at = { 0, -0.6, 0.3 }, bevel = 0.04, paint = sill, detail = 0.6, panels = false },
    })
end

-- A model that buildings borrow. It rattles when its panel is hit, hangs askew when that cracks and falls with it.
local function hinged(t, shaken, askew, fallen)
    return with(t, {
        rigid = true,
        atlas = { size = 128, reach = 0.2, ground = false },
        variables = { CriticalState = { 0, 3, 0 } },
        events = { "Hit" },
        animations = {
            rattle = { seconds = 0.5, keys = { { 0, {} }, { 0.25, shaken }, { 0.6, {} }, { 0.8, {} }, { 1, {} } } },
            sag = { seconds = 0.6, keys = { { 0, {} }, { 0.3, shaken }, { 1, askew } } },
            fall = { seconds = 0.8, even = true, keys = { { 0, {} }, { 0.45, askew }, { 1, fallen } } },
        },
        motions = { { name = "state", first = {
            { "fall", name = "fallen", from = 0.99, hold = true, when = { "CriticalState >= 3" } },
            { "fall", hold = true, when = { "CriticalState >= 2" } },
            { "sag", hold = true, when = { "CriticalState >= 1" } },
            { "rattle", once = true, when = { "Hit" } },
        } } },
    })
end

function door_leaf(colour)
    return hinged({
        bones = { { "hinge", at = { -0.5, 0, 0.03 } } },
        shapes = leaf(colour),
    }, { hinge = { turn = { 0, -9, 0 } } }, { hinge = { turn = { 6, -38, -7 } } },
       { hinge = { turn = { 97, -14, 0 }, move = { 0.1, 0.06, 0.2 } } })
end

-- A pair, for a window at that height above the ground.
function shutters(colour, height)
    local one = shutter(colour, 0.8, 1.05)
    return hinged({
        bones = { { "leaf_r", at = { 0.41, 0, 0.04 } }, { "leaf_l", at = { -0.41, 0, 0.04 } } },
        shapes = { { one, part = "right", bone = "leaf_r" }, { one, part = "left", bone = "leaf_r", scale = { -1, 1, 1 } } },
    }, { leaf_r = { turn = { 0, -22, 0 } }, leaf_l = { turn = { 0, 15, 0 } } },
       { leaf_r = { turn = { 8, -35, -24 }, move = { 0, -0.15, 0.08 } }, leaf_l = { turn = { 0, 60, 5 } } },
       { leaf_r = { turn = { 86, -30, 0 }, move = { 0.2, 0.1 - height, 0.8 } },
         leaf_l = { turn = { -24, 0, 10 }, move = { -0.1, 0.45 - height, 0.35 } } })
end

-- Hangs such a model on the panel behind it.
function fitting(model, t) return with(t, { model = model }) end

-- What shows in the breaks of walls or a roof: a picture, and how far they reach out of their face and into the house.
function substance(t)
    return with(t, { picture = { size = 256, area = { 2.24, 2.2 }, reach = 0.05,
                                 shapes = { box { size = { 2.4, 2.4, 0.1 }, paint = t.paint } } } })
end
WALL_THICKNESS = 0.3
LATHS = substance { name = "timber", proud = 0.07, thickness = 0.11, paint = {
    fill { colour = 0x1C1610 }, bricks { size = { 9, 0.22, 1 }, joint = 0.08, colour = 0x6A5238, other = 0x8A6E48, raise = 0.02 },
    grain { size = { 0.6, 0.04, 0.04 }, vary = 0.2 } } }

-- What is seen through the holes: the inner faces of the panels, floors at the given heights, and rafters.
function rooms(t, floors)
    local x, z, top = t.width / 2 - WALL_THICKNESS, t.length / 2 - WALL_THICKNESS, t.ridge - 0.15
    local eaves = top - (t.ridge - t.eaves) * x / (t.width / 2)
    local boards = planks(0x54422E, 0.24)
    return { detail = 0.35,
        walls { width = 2 * x, length = 2 * z, base = floors[1] - 0.1, eaves = eaves, ridge = top, back = true, panels = "inside",
                paint = { fill { colour = 0x7C7462 }, grain { size = 0.6, vary = 0.15 }, fill { up = { -0.4, -0.3 }, colour = 0x3A2C1E } } },
        { panels = false, last = 1,
          each(#floors, function(i) return box { size = { 2 * x, 0.16, 2 * z }, at = { 0, floors[i] - 0.08, 0 }, paint = boards } end),
          beam { from = { 0, top - 0.1, 0.4 - z }, to = { x, eaves - 0.1, 0.4 - z }, thick = 0.13, mirror = true, share = true,
                 copies = { 6, at = { 0, 0, (2 * z - 0.8) / 5 } }, paint = wood(0x7A6040, 1) } },
    }
end

function chimney(t)
    return with(t, { panels = false,
        box { size = { 0.62, t.height, 0.8 }, at = { 0, -t.height / 2, 0 } },
        box { size = { 0.6, t.at[2] - t.height, 0.76 }, at = { 0, -(t.at[2] + t.height) / 2, 0 }, detail = 0.3, last = 1 }, -- indoors
        box { size = { 0.76, 0.14, 0.94 }, paint = sill },
        lathe { sides = 7, at = { 0, 0.05, -0.18 }, copies = { 2, at = { 0, 0, 0.36 } }, profile = { { 0.13, 0 }, { 0.1, 0.36 } },
                paint = { fill { colour = 0x8A5036 }, fill { up = { 0.9, 0.8 }, colour = 0x0E0C0A } } },
    })
end

-- Two slopes with their ridge along z, which sags a little.
function roof(t)
    local run, rise = t.width / 2, t.ridge - t.eaves
    local length, pitch = math.sqrt(run * run + rise * rise) + 0.45, math.deg(math.atan2(rise, run))
    local function sag(i) return i == 2 and 0.08 or 0 end
    local function z(i) return (i - 2) * (t.length / 2 + 0.3) end
    return with(t, {
        stack { at = { 0, t.ridge + 0.16, 0 }, turn = { 0, 0, -pitch }, mirror = true, rings = each(3, function(i)
            return { { 0, -sag(i), z(i) }, { length, -sag(i) / 2, z(i) }, { length, -0.1 - sag(i) / 2, z(i) }, { 0, -0.1 - sag(i), z(i) } }
        end) },
        loft { sides = 6, radius = 0.13, path = each(3, function(i) return { 0, t.ridge + 0.12 - sag(i) * 0.7, z(i) * 1.01 } end),
               paint = { fill { colour = t.crest, shade = -0.4 }, bricks { size = { 9, 0.4, 1 }, stagger = 0, joint = 0.03, colour = t.crest, vary = 0.15, raise = 0.015 } } },
        { at = { 0, t.ridge + 0.16, 0 }, turn = { 0, 0, -pitch }, mirror = true,
          box { size = { length, 0.2, 0.06 }, at = { length / 2, -0.09, z(1) }, copies = { 2, at = { 0, 0, 2 * z(3) } }, paint = wood(0x4A3626, 1) } },
    })
end

-- Walls up to the ridge, as one block.
function walls(t)
    local x = t.width / 2
    return extrusion(with({ turn = { 0, 90, 0 }, outline = { { -x, t.base }, { x, t.base }, { x, t.eaves }, { 0, t.ridge }, { -x, t.eaves } } },
                          t, { width = t.length }))
end

-- Broken walls around a heap, and what is left of the rafters.
function ruin(t)
    local function wall(length, height, turn, at)
        local outline = { { length / 2, -1 }, { -length / 2, -1 } }
        -- in steps, as masonry breaks: the corners stand, the windows have torn open
        for i, share in ipairs { 1, 0.92, 0.7, 0.3, 0.32, 0.75, 0.62, 0.28, 0.2, 0.45, 0.6 } do
            local y = height * share + about(0.2)
            outline[#outline + 1] = { ((i - 1) / 11 - 0.5) * length + (i > 1 and 0.06 or 0), y + about(0.12) }
            outline[#outline + 1] = { (i / 11 - 0.5) * length - (i < 11 and between(0.03, 0.2) or 0), y + about(0.12) }
        end
        return extrusion { width = 0.35, outline = outline, turn = { 0, turn, 0 }, at = at, paint = t.paint }
    end
    local x, z = t.width / 2 - 0.2, t.length / 2 - 0.2
    local heap = { fill { colour = 0x3A342C }, cells { size = { 0.34, 0.16, 0.22 }, joint = 0.02, colour = 0x6A6052, other = t.debris, raise = 0.05 },
                   blotches { size = 0.8, cover = 0.4, soft = 0.25, colour = 0x7A7266, opacity = 0.8 } }
    return { rubble = true, detail = 0.55,
        wall(t.length, t.eaves, 0, { x, 0, 0 }), wall(t.length, t.eaves * 0.8, 180, { -x, 0, 0 }),
        wall(t.width - 0.4, t.eaves * 1.3, 90, { 0, 0, z }), wall(t.width - 0.4, t.eaves, -90, { 0, 0, -z }),
        each(6, function(i)
            return rock { size = { between(2.4, 3.4), between(1.1, 2), between(2.6, 3.6) }, cuts = 6, rough = 0.7, cells = 3, seed = i,
                          paint = heap, at = { (i % 2 - 0.5) * x + about(0.6), 0, (math.floor((i + 1) / 2) - 2) * z * 0.65 + about(0.4) } }
        end),
        each(22, function(i)
            local at = { sin(i * 47) * x * between(1.05, 1.45), 0.03, cos(i * 47) * z * between(1.05, 1.35) }
            return box { size = { between(0.3, 0.8), between(0.2, 0.35), between(0.25, 0.5) }, top = 0.8, at = at,
                         turn = { about(25), about(180), about(25) }, paint = t.paint }
        end),
        each(6, function()
            return box { size = { between(0.9, 1.6), 0.1, between(1, 1.7) }, at = { about(x * 0.7), between(0.7, 1), about(z * 0.75) },
                         turn = { between(10, 35), about(180), about(15) }, paint = t.roof }
        end),
        each(7, function()
            local from = { about(x), 0.4, about(z) }
            return beam { from = from, to = add(from, heading(about(180), between(12, 50)), between(1.8, 3)), thick = 0.16, paint = CHARRED }
        end),
    }
end

function building(t)
    return with({
        atlas = { size = 1024, reach = 1.3, shade = 0.55 },
        weather = weather(0.7),
        wreck = { when = DESTROYED, unless = ALIVE, paint = SOOT },
        levels = { { from = 70, smallest = 0.08 }, { from = 130, smallest = 0.2 } },
        properties = { material = "stone" },
        variables = { Health = { 0, 1, 1 } },
        states = { Posture = POSTURES },
        events = { "Hit", "Death" },
        behaviours = { { start = "chimney", when = ALIVE } },
    }, t)
end
