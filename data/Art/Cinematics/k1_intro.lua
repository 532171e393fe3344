-- The night crossing opens: a flare goes up over the ford, where a sentry walks with his lantern.
include "helpers"

local CAMP = road(-116)

return {
    map = "Scenarios\\SP\\k1",
    rate = 30,
    seconds = 14,

    { "CameraCut", Camera = { { 0, "sentry" }, { 9, "camp" } } },
    { "CameraFade", Colour = { { 0, BLACK }, { 0.3, BLACK, alpha = 0, seconds = 2 } } },
    shot("sentry", 80, {
        FoV = 55,
        path = {
            { 0, at = road(27, 2.5, 1.6), look = road(14, 0, 1.5) },
            { 4.5, at = road(28, 3, 2), look = road(16, 0, 2) },
            { 9, at = road(31, 4, 4), look = road(0, -2, 10) },
        },
    }),
    shot("camp", 120, {
        FoV = { { 9, 55 }, { 14, 70, rest = true } },
        path = {
            { 9, at = road(-116, -9, 5), look = road(-98, 2, 1.5) },
            { 14, at = above(CAMP), look = CAMP, rest = true },
        },
    }),

    walker("guard", "rifleman_axis", 2, 0, { 0, 13 }, { 5, 21 }, 9, {
        Animation = { { 5, state = "Posture", value = "aim" } },
    }),
    { "Light", name = "lantern", link = "guard", path = { { 0, at = { 0.6, 1.8, 1.2 } } }, Colour = 0xFFC070,
      AttenStart = 1, AttenEnd = 9, Intensity = { { 0, 1.6 }, { 8.9, 1.6 }, { 9, 0 } } },
    effect("night_flare", 4, road(-14, -4), 1),
    { "Sound", name = "alarm", groupname = "SFXMaster", Volume = 1, Sound = { { 4, "weapons/rifle" }, { 6, "signals/horn" } } },
}
