-- A rick of hay around its pole, with a fork that somebody has left.
include "common/paints"

local hay = {
    fill { colour = 0xA88E4C, other = 0xC4AA62 },
    grain { size = { 0.05, 0.35, 0.05 }, octaves = 2, vary = 0.28, raise = 0.03 },
    blotches { size = 0.6, cover = 0.35, soft = 0.3, colour = 0x7E6A3A, opacity = 0.6 },
    fill { height = { 0.5, -0.2 }, shade = -0.35 },
}
local function rick(radius, height)
    return lathe { sides = 11, paint = hay, smooth = 80, profile = {
        { radius * 0.85, -0.5 }, { radius * 0.95, 0.2 }, { radius * 1.08, height * 0.42 }, { radius * 0.9, height * 0.66 }, { radius * 0.5, height * 0.88 },
        { 0.1, height } } }
end
return {
    atlas = { size = 512, reach = 0.8, shade = 0.5 },
    properties = { material = "wood" },
    levels = { { from = 60, smallest = 0.12 } },
    shapes = {
        rick(1.5, 3),
        rod { from = { 0, 2.7, 0 }, to = { 0.05, 3.7, 0.03 }, radius = 0.05, paint = wood(0x5E4A34, 2) },
        lathe { sides = 11, paint = hay, last = 1, profile = { { 2, -0.15 }, { 1.75, 0.07 }, { 1.4, 0.16 } } },
        { at = { 1.7, 0, 0.5 }, turn = { -20, 60, 0 }, paint = wood(0x7A6444, 2), last = 0,
          rod { from = { 0, 0.45, 0 }, to = { 0, 1.9, 0 }, radius = 0.022 },
          rod { from = { -0.12, 0, 0 }, to = { -0.1, 0.45, 0 }, radius = 0.012, copies = { 3, at = { 0.11, 0, 0 } }, paint = STEEL },
          rod { from = { -0.12, 0.45, 0 }, to = { 0.12, 0.45, 0 }, radius = 0.015, paint = STEEL } },
    },
}
