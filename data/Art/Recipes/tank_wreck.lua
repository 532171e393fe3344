-- A tank of some older battle: rusted through, stripped, its turret askew, and half sunk into the ground.
include "common/tank"

-- the allied one, as its recipe hands it over
local found
local build = tank
function tank(t)
    found = build(t)
    return found
end
include "tank"

-- a stiff copy, without what was tied on
local function strip(group)
    local left = {}
    for key, value in pairs(group) do
        if type(key) ~= "number" and key ~= "bone" and key ~= "part" then left[key] = value end
    end
    for _, shape in ipairs(group) do
        if not shape.lost then left[#left + 1] = strip(shape) end
    end
    return left
end

local RUSTED = {
    fill { colour = 0x5A3B29, opacity = 0.7, shine = 0.1 },
    blotches { size = 0.8, octaves = 5, cover = 0.5, soft = 0.3, colour = 0x94512A, other = 0x4A3226, opacity = 0.8 },
    blotches { size = { 0.08, 0.9, 0.08 }, octaves = 2, up = { 0.6, 0.9 }, cover = 0.3, soft = 0.2, colour = 0xA8683A, opacity = 0.6 },
    blotches { size = 0.45, octaves = 3, up = { 1, 0.4 }, cover = 0.35, soft = 0.2, colour = 0x59613A, opacity = 0.75 }, -- moss
    fill { height = { 0.9, 0.2 }, colour = 0x4A4030, opacity = 0.7 },
}

local track = found.pictures.track_right
track.weather = { fill { colour = 0x54392A, opacity = 0.85, shine = 0.1 }, blotches { size = 0.1, cover = 0.4, soft = 0.3, colour = 0x7A4A2C } }

return {
    atlas = { size = 512, reach = 0.8, shade = 0.65 },
    pictures = { track_right = track, track_left = track },
    weather = RUSTED,
    levels = found.levels,
    properties = { material = "metal" },
    shapes = { at = { 0, -0.28, 0 }, turn = { 4, 0, 5 },
        strip(found.shapes[1]),
        { at = { 0.22, 0.02, -0.25 }, turn = { 5, 38, -4 }, strip(found.shapes[2]) } },
}
