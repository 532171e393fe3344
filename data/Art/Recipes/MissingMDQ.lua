-- Stands in for a model that is missing or damaged, and is meant to be noticed.
include "common/words"

local function question(turn) return decal { text = "?", size = 0.6, at = { 0, 0.5, 0 }, turn = turn, depth = 1, colour = 0xFFFFFF } end
return {
    folder = "Art\\Models",
    atlas = { size = 128, shade = 0 },
    shapes = { box { size = 1, at = { 0, 0.5, 0 }, paint = {
        fill { colour = 0xE020C0 }, fill { edge = { 0.05, 0.06 }, colour = 0x101010 },
        question(FRONT), question(BACK), question(LEFT), question(RIGHT), question(TOP) } } },
}
