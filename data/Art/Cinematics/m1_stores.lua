-- Follows m1_outro: a scout's picture of the enemy's stores, through the camera of their model.
include "helpers"

local STORES = { 64, 0, 100 }

return {
    map = "Scenarios\\SP\\m1",
    rate = 30,
    seconds = 7,

    { "CameraCut", Camera = { { 0, "above" }, { 2.5, "portrait" } } },
    { "CameraFade", Colour = { { 0, BLACK }, { 0.1, BLACK, alpha = 0, seconds = 0.8 }, { 6.5, BLACK } } },
    shot("above", 90, {
        FoV = 45,
        path = { { 0, at = { 78, 22, 122 }, look = STORES }, { 2.5, at = { 76, 16, 118 }, look = STORES } },
    }),
    { "Animation", name = "stores", blueprint = "art\\models\\halvorn\\headquarters_axis", path = { { 0, at = STORES } },
      Animation = { { 0, parameter = "player", value = "1001" }, { 0, action = "team_colour" } } },
    { "PostProcess", Sepia = 1 },
    { "Movie", movie = "movies:FEMovie.lua", Movie = { { 4.5, true } }, Opacity = { { 4.5, 0 }, { 6, 1, rest = true } } },
}
