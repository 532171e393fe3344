include "common/props"

local function stencil(z, turn) return decal { text = "No 12", size = 0.1, at = { 0, 0.65, z }, turn = turn, colour = 0x2A2420, opacity = 0.7 } end
return {
    atlas = { size = 256, reach = 0.3, ground = false },
    weather = weather(0.2),
    properties = { material = "wood" },
    shapes = { crate { size = { 1, 0.8, 0.8 }, marks = { stencil(0.4, FRONT), stencil(-0.4, BACK) } } },
}
