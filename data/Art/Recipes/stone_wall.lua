-- One section of a dry stone wall, 2.4 long. The game moves its two ends to where its neighbours' are, and numbers the
-- sections 5, 4, 3, 2, 1, 5 ...: three looks are enough for neighbours to differ.
include "common/paints"

local function moss(number)
    return blotches { seed = 23 * number, size = 0.5, octaves = 4, up = { 1, -0.6 }, cover = 0.4, soft = 0.2, colour = 0x4C5632, other = 0x666A3C, opacity = 0.7 }
end
local coping = { fill { colour = 0x7E786A, other = 0xA8A08C }, grain { size = 0.1, octaves = 2, vary = 0.16, raise = 0.012 }, edges(0.04, 0.15), moss(1) }

-- Other stones, up to where the coping begins.
local function stones(number)
    local below = { height = { 0.83, 0.86 }, seed = 31 * number }
    local layers = { fill { height = below.height, colour = 0x6B655A, thick = true } }
    for i, layer in ipairs(masonry(0x7A7466, 0xAAA28C, 0.2)) do
        if i > 1 then layers[i] = with(layer, below) end
    end
    layers[#layers + 1] = with(moss(number), { height = below.height })
    return layers
end

seed(4)
local top = each(11, function(i)
    return box { size = { between(0.15, 0.2), between(0.24, 0.38), between(0.46, 0.58) }, top = 0.75, paint = coping,
                 at = { (i - 6) * 0.214, 1.03, about(0.02) }, turn = { about(6), about(5), i % 10 == 1 and 0 or about(12) } }
end)

return {
    bones = { { "Left_Bone", at = { -1.2, 0, 0 }, stretches = true }, { "Right_Bone", at = { 1.2, 0, 0 }, stretches = true } },
    atlas = { size = 512, reach = 0.35 },
    weather = weather(0.4),
    levels = { { from = 45, smallest = 0.1 }, { from = 80, smallest = 0.3 } },
    properties = { material = "stone" },
    variables = { UV_SCROLL = { 0, 5, 0 } },
    looks = {
        { when = { any = { "UV_SCROLL == 5", "UV_SCROLL == 2", "UV_SCROLL == 0" } } },
        { when = { any = { "UV_SCROLL == 4", "UV_SCROLL == 1" } }, paint = stones(2) },
        { when = { "UV_SCROLL == 3" }, paint = stones(3) },
    },
    shapes = { bone = { "Left_Bone", "Right_Bone" },
        extrusion { width = 2.4, paint = { masonry(0x7A7466, 0xAAA28C, 0.2), moss(1) },
                    outline = { { -0.36, -0.6 }, { 0.36, -0.6 }, { 0.23, 0.95 }, { -0.23, 0.95 } } },
        { share = true, { look = 1, top }, { look = 2, turn = { 0, 180, 0 }, top }, { look = 3, top } },
    },
}
