-- Things that stand about in camps and lie on tanks. Each stands on its own origin.
include "common/paints"

local boards, battens = planks(0xAA8C5E, 0.16), wood(0x94764C, 2)
local olive = { planks(0x5E6440, 0.13), blotches { edge = { 0, 0.05 }, size = 0.06, cover = 0.5, octaves = 2, colour = 0x9A8058 } }

-- Boards in a frame of battens.
function crate(t)
    local x, y, z = t.size[1], t.size[2], t.size[3]
    local frame = { fill { edge = { 0.075, 0.085 }, colour = 0x927248, raise = 0.02 }, rivets { size = 0.2, inset = 0.04, colour = 0x2A2420 } }
    return with(t, {
        box { size = { x - 0.04, y - 0.02, z - 0.04 }, at = { 0, y / 2, 0 }, paint = { boards, frame, edges(0.02), t.marks } },
        { paint = battens, mirror = true,
          box { size = { 0.09, y, z }, at = { x / 2 - 0.045, y / 2, 0 }, paint = { planks(0x9C7E52, 0.16, true), frame, edges(0.02) } },
          beam { from = { -x / 2 + 0.08, 0.08, z / 2 - 0.025 }, to = { x / 2 - 0.08, y - 0.08, z / 2 - 0.025 }, thick = 0.07, last = 0,
                 side = { 0, 0, 1 }, copies = { 2, turn = { 0, 180, 0 } } } },
    })
end

function ammo_box(t)
    return with(t, {
        box { size = { 0.8, 0.26, 0.36 }, at = { 0, 0.13, 0 }, paint = olive },
        box { size = { 0.06, 0.28, 0.38 }, at = { 0.26, 0.14, 0 }, mirror = true, paint = wood(0x4C5234, 2), last = 0 },
    })
end

function barrel(t)
    local r, profile = 0.29, {}
    for _, p in ipairs { { 0, 0 }, { 0, 0.27, 0 }, { 0.018, 0.3, 0 }, { 0, 0.33, 0 }, { 0, 0.57, 0 }, { 0.018, 0.6, 0 }, { 0, 0.63, 0 },
                         { 0.005, 0.9 }, { -0.02, 0.9, 0 }, { -0.025, 0.865, 0 } } do
        profile[#profile + 1] = { r + p[1], p[2], last = p[3] }
    end
    return with(t, {
        lathe { sides = t.sides or 10, profile = profile, smooth = 45, paint = {
            painted(t.colour), t.marks, blotches { size = 0.2, cover = 0.2, soft = 0.15, colour = 0x6A4028, shine = 0 } } },
        drum { radius = 0.04, height = 0.03, sides = 5, at = { 0.15, 0.88, 0 }, paint = STEEL, last = 0 },
    })
end

function fuel_can(t)
    return with(t, {
        extrusion { width = 0.16, bevel = 0.02, paint = painted(t.colour),
                    outline = { { -0.17, 0 }, { 0.17, 0 }, { 0.17, 0.36 }, { 0.08, 0.45 }, { -0.17, 0.45 } } },
    })
end

function bag(t)
    return loft(with({ sides = 6, square = 0.35, paint = SACKING, side = { 0, 0, 1 }, smooth = 120, path = {
        { -0.33, 0.1, 0, 0.13, 0.035 }, { -0.2, 0.1, 0, 0.19, 0.11 }, { 0.2, 0.1, 0, 0.19, 0.11 }, { 0.33, 0.1, 0, 0.13, 0.035 } } }, t))
end

-- Courses of sandbags along a part of a circle, in degrees from +z.
function sandbags(radius, from, to, courses)
    local count = math.floor(math.rad(to - from) * radius / 0.58 + 0.5)
    return each(courses, function(course)
        local odd = (course + 1) % 2
        return each(count - odd, function(i)
            local angle = from + (to - from) * (i - 0.5 + odd / 2) / count
            local r = radius + about(0.03)
            return bag { at = { sin(angle) * r, (course - 1) * 0.175 - 0.02, cos(angle) * r }, turn = { about(5), angle + about(7), about(3) } }
        end)
    end)
end

-- A flag that flies towards +x from the origin, and the animation that makes it wave.
function flag(width, height)
    local function cloth(wave, back)
        return each(5, function(row)
            return each(9, function(column)
                local u, v = (column - 1) / 8, (row - 1) / 4
                local ripple = wave and sin(u * 520 - v * 70 + wave) * u ^ 0.7 or 0
                return { u * width, -v * height - u * u * 0.16 * height + ripple * 0.03 * height, ripple * 0.11 * width }
            end)
        end)
    end
    local front = sheet { rows = cloth(), frames = { wave_a = cloth(0), wave_b = cloth(90) }, picture = "flag", thin = true }
    return { front, with(front, { back = true }) }
end
FLAG_PICTURE = {
    size = 128, area = { 1.5, 1 }, badge = true,
    shapes = { box { size = { 1.5, 1, 0.01 }, paint = {
        fill { colour = 0xC8C8C8 },
        each(2, function(i)
            return decal { outline = { { -0.3, -0.5 }, { -0.12, -0.5 }, { 0.2, 0 }, { -0.12, 0.5 }, { -0.3, 0.5 }, { 0.02, 0 } },
                           size = 1.02, at = { 0.3 * i - 0.72, 0, 0 }, turn = FRONT, scale = { -1, 1, 1 }, shade = -0.6 }
        end),
        grain { size = { 0.3, 0.1, 1 }, vary = 0.08 } } } },
}
FLAG_WAVE = { seconds = 1.1, loop = true, channels = {
    wave_a = each(13, function(i) return cos((i - 1) * 30) end),
    wave_b = each(13, function(i) return -sin((i - 1) * 30) end),
} }
