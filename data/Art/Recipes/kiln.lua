-- A charcoal burner's kiln at the edge of a grove: a squat oven with a square stack, and the wood beside it. Its smoke is
-- an action of the map's ground.
include "common/building"

local stone = masonry(0x6E675A, 0x9A917C, 0.26)
local soot = fill { height = { 4.3, 2.9 }, colour = 0x16130F, opacity = 0.75 }
local mouth = fill { inside = { { -0.75, 0, 0.9 }, { 0.75, 2.1, 1.3 } }, colour = 0x1A1512, opacity = 0.5 }

seed(5)
local function log(x, y)
    return rod { sides = 6, radius = 0.12 + about(0.02), from = { x, y, -0.75 + about(0.08) }, to = { x, y, 0.55 + about(0.08) },
                 smooth = 40, detail = 0.6, paint = { wood(0x6A5238, 3), fill { edge = { 0, 0.02 }, shade = 0.2 } } }
end
return {
    atlas = { size = 256, reach = 0.6 },
    weather = weather(0.4),
    properties = { material = "stone" },
    shapes = {
        box { size = { 2.1, 2.4, 2 }, top = { 0.93, 0.93 }, at = { 0, 0.4, 0 }, bevel = 0.08, paint = { stone, mouth } },
        box { size = { 1.95, 0.75, 1.86 }, top = { 0.46, 0.46 }, at = { 0, 1.95, 0 }, paint = { stone, soot } },
        box { size = { 0.8, 1.9, 0.8 }, top = { 0.88, 0.88 }, at = { 0, 3.15, 0 }, paint = { BRICK, soot } },
        box { size = { 0.92, 0.18, 0.92 }, at = { 0, 4.1, 0 }, paint = { BRICK, soot } },
        box { size = { 0.42, 0.04, 0.42 }, at = { 0, 4.2, 0 }, paint = BLACK },
        box { size = { 0.8, 0.85, 0.2 }, at = { 0, 0.5, 0.95 }, paint = CHARRED },
        box { size = { 0.62, 0.62, 0.06 }, at = { 0, 0.45, 1.06 }, paint = BLACK },
        box { size = { 1.25, 0.2, 0.34 }, at = { 0, 1.02, 0.95 }, paint = TIMBER },
        { at = { 1.25, 0, 0 }, log(0, 0.1), log(0.27, 0.1), log(0.54, 0.1), log(0.13, 0.33), log(0.4, 0.33), log(0.26, 0.56) },
    },
}
