-- Rocks lie half in the ground. The game makes their coarser levels when it loads them.
include "common/paints"

local stone = {
    fill { colour = 0x78715F, other = 0x8C8470, shine = 0.15 },
    grain { size = { 1.6, 0.35, 1.6 }, octaves = 4, vary = 0.16, raise = 0.07 },
    grain { size = 0.09, octaves = 2, vary = 0.09, raise = 0.006 },
    fill { shade = -0.35 },
    cells { size = { 1.5, 0.8, 1.5 }, joint = 0.016, shade = 0.54, vary = 0.1, raise = 0.025 },
    fill { edge = { 0, 0.1 }, shade = 0.16, raise = -0.015 },
    blotches { size = 0.16, cover = 0.1, soft = 0.06, colour = 0xB8B49A, opacity = 0.6 },
    blotches { size = 0.8, octaves = 5, up = { 0.9, 0 }, cover = 0.36, soft = 0.16, colour = 0x4A522E, other = 0x6E7040, opacity = 0.85, raise = 0.01 },
    blotches { size = 0.4, height = { -0.3, 0.6 }, cover = 0.9, soft = 0.25, colour = 0x4E4630, opacity = 0.75 },
}

function boulders(number, big)
    seed(number)
    return {
        atlas = { size = 512, reach = 1, shade = 0.6 },
        properties = { material = "stone" },
        decimate = { { from = 60, share = 0.55 }, { from = 110, share = 0.3 } },
        shapes = { paint = stone, big, each(5, function(i)
            local size = between(0.45, 0.95)
            return rock { size = { size * 1.3, size, size }, at = add({ 0, 0, 0 }, heading(i * 72 + about(30), 0), between(1.6, 2)),
                          turn = { 0, about(180), 0 }, cells = 2, seed = number * 10 + i }
        end) },
    }
end
