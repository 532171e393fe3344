-- A headquarters: whatever building a side has, in a camp that both have alike. Its door looks towards +z.
include "common/building"

local function tent(t)
    local canvas = { cloth(t.colour, 0), grain { size = { 0.9, 0.9, 0.22 }, octaves = 2, vary = 0.1, raise = 0.05 },
                     bricks { size = { 0.9, 99, 1 }, joint = 0.03, shade = 0.15, raise = 0.01 }, fill(team { height = { 1.92, 1.9 } }),
                     patch { size = { 0.7, 1.5 }, at = { 0, 0.72, 1.6 }, turn = FRONT, colour = 0x16140F } }
    return with(t, {
        stack { paint = canvas, smooth = 22, rings = each(5, function(i)
            local sag, z = (i + 1) % 2 * 0.09, (i - 3) * 0.8
            return { { -1.3, -0.3, z }, { 1.3, -0.3, z }, { 1.2 - sag, 1.1, z }, { 0.58, 1.66 - sag, z }, { 0, 2.3 - sag, z },
                     { -0.58, 1.66 - sag, z }, { sag - 1.2, 1.1, z } }
        end) },
        rod { from = { 0, 0, -1.63 }, to = { 0, 2.5, -1.63 }, radius = 0.04, paint = TIMBER, copies = { 2, at = { 0, 0, 3.26 } } },
        rod { from = { 1.2, 1.1, -1.55 }, to = { 1.9, -0.1, -1.55 }, radius = 0.014, sides = 3, mirror = true, last = 0,
              copies = { 3, at = { 0, 0, 1.55 } }, paint = cloth(0xC0B490) },
    })
end

local function mast(t)
    local function corner(i, y) return add({ 0, y, 0 }, heading(i * 120, 0), 0.5 - y * 0.055) end
    return with(t, { paint = painted(0x70746C), detail = 0.5,
        each(3, function(i)
            return { rod { from = corner(i, -0.3), to = corner(i, 7.5), radius = 0.035, sides = 4, last = 2 },
                     each(9, function(j)
                         return rod { from = corner(i + j % 2, j * 0.8 - 0.7), to = corner(i + 1 - j % 2, j * 0.8 + 0.1), radius = 0.02, sides = 3, caps = false }
                     end) }
        end),
        rod { from = { 0, 7, 0 }, to = { 0, 9.2, 0 }, radius = 0.025, sides = 4 },
        rod { from = { -0.7, 7.9, 0 }, to = { 0.7, 7.9, 0 }, radius = 0.02, sides = 3, copies = { 2, at = { 0, 0.5, 0 } } },
    })
end

local function map_table(t)
    return with(t, { paint = wood(0x7A6040, 1),
        box { size = { 1.5, 0.05, 0.85 }, at = { 0, 0.8, 0 } },
        box { size = { 0.06, 0.9, 0.7 }, at = { 0.6, 0.35, 0 }, mirror = true },
        box { size = { 0.75, 0.012, 0.6 }, at = { -0.25, 0.83, 0 }, turn = { 0, 9, 0 }, detail = 1.5,
              paint = { fill { colour = 0xB8AE8E }, blotches { size = 0.16, cover = 0.35, soft = 0.04, colour = 0x8EA470 } } },
        box { size = { 0.4, 0.3, 0.26 }, at = { 0.45, 0.98, -0.1 }, paint = painted(0x4A5040) },
    })
end

function headquarters(t)
    local lampAt, pole = { 1.75, 2.75, 3.25 }, { -3.3, 0, 3.3 }
    seed(5)
    return building {
        pictures = { flag = FLAG_PICTURE },
        material = { emission = 1 },
        weather = weather(0.55),
        markers = { fx_body = { at = { 0, 1.5, 0 } }, fx_smoke = { at = { -0.5, 1.2, -0.5 } }, chimney = { at = t.chimney }, lamp = { at = lampAt } },
        lights = { lamp = { at = add(lampAt, { 0, -0.3, 0 }), colour = 0xFFD090, from = 1, to = 6 } },
        cameras = { portrait = { at = { 9, 6, 13 }, turn = { 16, -145, 0 }, view = 40, near = 0.5, far = 300 } },
        animations = { wave = FLAG_WAVE },
        motions = { { "wave", when = ALIVE } },
        shapes = {
            ruin { width = 4.6, length = 6.4, eaves = 2, paint = t.ruin, debris = 0x6E6A5C, roof = t.roof or t.ruin },
            { detail = 0.8,
              sandbags(5.55, 18, 68, 3), sandbags(5.55, -75, -18, 3), sandbags(5.6, 150, 205, 2),
              barrel { at = { -4.3, -0.03, -1.6 }, colour = t.colour }, barrel { at = { -3.75, -0.03, -2.1 }, colour = 0x8A3A28 },
              barrel { at = { -4.4, -0.03, -2.35 }, colour = t.colour },
              crate { size = { 1.2, 0.9, 0.9 }, at = { -4.1, -0.03, 0 }, turn = { 0, 84, 0 } } },
            { lost = true,
              t.building,
              tent { at = { 4.05, 0, -1.1 }, turn = { 0, 6, 0 }, scale = 0.92, colour = t.canvas },
              mast { at = { -3.1, 0, -3.7 } },
              map_table { at = { 3.2, 0, 2.5 }, turn = { 0, 40, 0 } },
              crate { size = { 0.8, 0.7, 0.7 }, at = { -4.1, 0.86, 0.1 }, turn = { 0, 110, 0 } },
              crate { size = { 0.9, 0.8, 0.8 }, at = { -4.25, -0.03, 1.2 }, turn = { 0, 100, 0 } },
              ammo_box { at = { -2.3, 0, 3.9 }, turn = { 0, -25, 0 }, copies = { 2, at = { 0.03, 0.27, 0 } } },
              fuel_can { at = { -3.5, 0, -0.9 }, colour = t.colour, copies = { 3, at = { 0.2, 0, 0 } } },
              { at = pole,
                rod { from = { 0, -0.3, 0 }, to = { 0, 7, 0 }, radius = 0.05, sides = 6, paint = painted(0xD0CCBC), last = 2 },
                { flag(2.2, 1.4), at = { 0, 6.85, 0 }, turn = { 0, 200, 0 } } },
              { at = lampAt, paint = STEEL,
                loft { sides = 4, radius = 0.035, side = { 0, 0, 1 }, path = { { 0.6, -3, 0 }, { 0.6, 0.2, 0 }, { 0.4, 0.4, 0 }, { 0, 0.3, 0 } } },
                lathe { profile = { { 0.24, 0.08 }, { 0.08, 0.2 }, { 0.04, 0.32 } }, paint = painted(0x3E5A44) },
                rock { size = 0.2, cuts = 0, rough = 0, cells = 2, paint = { fill { colour = 0xFFE8B0, glow = 1 } }, last = 1 } } },
        },
    }
end
