-- The first mission opens: the river, the village under fire, and the tank that comes to help.
include "helpers"

local CAMP = road(-116)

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
            { 7, at = road(36, 2, 2.2), look = road(66, 0, 2.5) },
            { 13.5, at = road(43, 3, 3.5), look = road(64, 0, 1.5) },
        },
        shake = { { 0, 0 }, { 9.1, 0 }, { 9.2, 0.12 }, { 10, 0 }, { 11.6, 0 }, { 11.7, 0.2 }, { 12.8, 0 } },
    }),
    shot("road", 60, {
        FoV = 52,
        watch = "turret",
        path = { { 13.5, at = road(-97, 5, 1) }, { 19, at = road(-89, 6.5, 1.9) } },
    }),
    shot("camp", 120, {
        FoV = { { 19, 55 }, { 24, 70, rest = true } },
        path = {
            { 19, at = road(-109, -4, 3.5), look = road(-88, 0, 2) },
            { 24, at = above(CAMP), look = CAMP, rest = true },
        },
    }),

    -- the music leads the clock
    { "Sound", name = "music", groupname = "NIS", Volume = 1, Sound = { { 0, "nis/intro", orphan = true } } },
    { "Sound", name = "hush", groupname = "music", Volume = 0, fadeout = 2 }, -- that of the match
    { "PostProcess", name = "old picture", Sepia = { { 0, 0.9 }, { 4.5, 0, rest = true } } },

    -- they come down the village street
    walker("raider", "tank_axis", 2, 0, { 7, 74 }, { 13.5, 58 }, 13.5, {
        Animation = { { 8.9, event = "Fire" }, { 8.9, action = "cannon" },
                      { 11.4, event = "Fire" }, { 11.4, action = "cannon" } },
    }),
    walker("left", "rifleman_axis", 2, -3.2, { 7, 70 }, { 13.5, 50 }, 13.5),
    walker("right", "rifleman_axis", 2, 3.4, { 7, 73 }, { 13.5, 53 }, 13.5),
    walker("last", "rifleman_axis", 2, -3.6, { 7, 76 }, { 13.5, 56 }, 13.5),
    effect("blast", 9.15, road(53, -5), 1.2),
    effect("explosion", 11.65, road(56, 7.5), 1),
    { "Sound", name = "shells", groupname = "SFXMaster", Volume = 1,
      Sound = { { 9.15, "weapons/blast" }, { 11.65, "weapons/blast" } } },
    { "Light", name = "fire", path = { { 0, at = road(56, 6, 2) } }, Colour = 0xFF9040, AttenStart = 2, AttenEnd = 18,
      Intensity = { { 0, 0 }, { 11.6, 0 }, { 11.7, 3 }, { 13.2, 0 } } },

    -- ours rolls out, and stays
    walker("help", "tank", 1, 0, { 13.5, -113 }, { 22, -90 }, nil, {
        remain = true, ebpname = "ebps\\halvorn\\tank", squadname = "help", element = 0,
    }),
    { "Locator", name = "turret", link = "help", path = { { 0, at = { 0, 1.7, 0.5 } } } },
    squads = { { name = "help", type = "sbps\\halvorn\\tank", sgroup = "help", playerindex = 1 } },
}
