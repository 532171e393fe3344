-- The village has held: in the evening the column moves up, and a shell finds the last of the raiders.
include "helpers"

local WRECK = road(80, 1)
local RAIDER = 10 -- its place among the streams

return {
    map = "Scenarios\\SP\\m1",
    rate = 30,
    seconds = 11,

    { "CameraCut", Camera = { { 0, "column" }, { 5.5, "street" } } },
    { "CameraFade", Colour = { { 0, BLACK }, { 0.2, BLACK, alpha = 0, seconds = 1 }, { 10, BLACK, seconds = 0.9 } } },
    shot("column", 120, {
        FoV = 55, ["Near Shadow Start"] = 0, ["Near Shadow End"] = 28,
        path = {
            { 0, at = road(46, 4, 1.2), look = road(30, 0, 1.8) },
            { 5.5, at = road(56, 4.5, 2.2), look = road(49, 0, 1.8) },
        },
    }),
    shot("street", 120, {
        FoV = 50, ["Near Shadow Start"] = 0, ["Near Shadow End"] = 28,
        path = {
            { 5.5, at = road(43, 4, 4.5), look = road(80, 1, 2) },
            { 11, at = road(42, 4, 7), look = road(80, 1, 3) },
        },
    }),

    { "Atmosphere",
      ["Sunlight Colour"] = { { 0, 0xFFC890 }, { 11, 0xFFA060 } }, ["Sunlight Intensity"] = 1.25,
      ["Sunlight Inclination"] = { { 0, 24 }, { 11, 16 } }, ["Sunlight Declination"] = 110,
      ["Exposure Blur Threshold"] = 0.8,
      ["Fog Towards Start"] = 30, ["Fog Towards End"] = 300, ["Fog Away Start"] = 45, ["Fog Away End"] = 340,
      ["Ambient Light"] = { { 0, 0x605A70 } },
      ["Fog Gradient"] = { { 0, { { 0, 0xF2B482, 0 }, { 0.5, 0xF2B482, 0.5 }, { 1, 0xF6C294 } },
                                { { 0, 0xA99CB4, 0 }, { 0.5, 0xA99CB4, 0.4 }, { 1, 0xB9A8BC } } } } },
    { "Sound", name = "hush", groupname = "music", Volume = 0, fadein = 1, fadeout = 2 }, -- that of the match
    { "Sound", name = "fanfare", groupname = "NIS", Volume = 1, Sound = { { 7.5, "nis/fanfare" } } },

    walker("lead", "tank", 1, 0, { 0, 28 }, { 6.2, 54 }, nil, {
        Animation = { { 6.8, target = "impact", stream = RAIDER }, { 6.8, action = "cannon" },
                      { 6.8, state = "Firing", value = "True" }, { 7.2, state = "Firing", value = "False" } },
    }),
    walker("first", "rifleman", 1, -3, { 0, 30 }, { 8, 60 }),
    walker("second", "rifleman", 1, 2.8, { 0, 26 }, { 8, 57 }),
    walker("raider", "tank_axis", 2, 1, { 0, 72 }, { 6.9, 80 }, nil, {
        Animation = { { 6.95, state = "Posture", value = "dying" } },
    }),
    { "Locator", name = "hit", path = { { 0, at = WRECK } } },
    effect("explosion", 6.95, road(80, 1, 1.2), 1.3),
    effect("wreck_smoke", 7.2, road(80, 1, 2), 1.2),
    { "Light", name = "fire", path = { { 0, at = road(78, 1, 3) } }, Colour = 0xFF8434, AttenStart = 3, AttenEnd = 22,
      Intensity = { { 0, 0 }, { 6.9, 0 }, { 7, 3 }, { 8.5, 0.8 } } },
    { "Sound", name = "blast", groupname = "SFXMaster", Volume = 1, Sound = { { 6.95, "weapons/blast" } } },

    -- the battle rests meanwhile
    { "SimTrigger", Vesk = { { 0, "nis_enablesimulation(false)" } }, Explosion = { { 6.95, "hit", radius = 4 } } },
}
