-- The first mission opens: the river, the village under fire, and the tank that comes to help.
include "helpers"

local CAMP = road(-104)

return {
    map = "Scenarios\\SP\\m1",
    rate = 30,
    seconds = 24,

    { "CameraCut", Camera = { { 0, "river" }, { 7, "village" }, { 13.5, "road" }, { 19, "camp" } } },
    { "CameraFade", Colour = { { 0, BLACK }, { 0.3, BLACK, alpha = 0, seconds = 2 } } },

    shot("river", 140, {
        FoV = 62,
        path = {
            { 0, at = { -34, 1.2, 19 }, look = { 0, 1, 0 } },
            { 3, at = { -22, 4, 9 }, look = { 8, 3, 3 } },
            { 7, at = { -4, 19, 0 }, look = { 40, 2, 38 } },
        },
    }),
    shot("village", 90, {
        FoV = 58,
        path = {
            { 7, at = road(24, 5, 3), look = road(58, -2, 3) },
            { 13.5, at = road(38, 3, 5), look = road(72, 0, 2) },
        },
    }),
    shot("road", 60, {
        FoV = 50,
        path = {
            { 13.5, at = road(-96, 5, 1), look = road(-116, 0, 1.6) },
            { 19, at = road(-92, 6, 1.8), look = road(-100, 0, 1.6) },
        },
    }),
    shot("camp", 120, {
        FoV = { { 19, 55 }, { 24, 75, rest = true } },
        path = {
            { 19, at = road(-112, -4, 4), look = road(-90, 0, 2) },
            { 24, at = above(CAMP), look = CAMP, rest = true },
        },
    }),
}
