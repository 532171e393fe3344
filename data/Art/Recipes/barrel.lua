include "common/props"

return {
    atlas = { size = 256, reach = 0.3, ground = false },
    weather = weather(0.2),
    properties = { material = "metal" },
    shapes = { barrel { colour = 0x8A3A28, sides = 14, marks = fill { inside = { { -1, 0.35, -1 }, { 1, 0.55, 1 } }, colour = 0xD8D0B8 } } },
}
