-- A charcoal burner's kiln at the edge of a grove. Its smoke is an action of the map's ground.
include "common/building"

local stone = masonry(0x6E675A, 0x9A917C, 0.22)
local soot = fill { height = { 4.3, 3.2 }, colour = 0x16130F, opacity = 0.8 }

seed(5)
return {
    atlas = { size = 256, reach = 0.6 },
    weather = weather(0.4),
    properties = { material = "stone" },
    shapes = {
        lathe { sides = 10, paint = { stone, soot }, profile = {
            { 1, -0.8 }, { 1, 0.9 }, { 0.85, 1.5 }, { 0.5, 2 }, { 0.38, 2.3 }, { 0.32, 4 }, { 0.4, 4.05 }, { 0.4, 4.25 },
            { 0.24, 4.25 }, { 0, 3.9 } } },
        box { size = { 0.6, 0.8, 0.3 }, at = { 0, 0.35, 0.88 }, paint = CHARRED },
        box { size = { 0.9, 0.16, 0.36 }, at = { 0, 0.83, 0.88 }, paint = TIMBER },
    },
}
