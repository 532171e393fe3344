-- Runs over the ground; it must point up.
effect = {
    class = "FXExperimentalRingType", Duration = 0.5, Radius = Swelling(0.8, 6), Offset = {0, 0.55, 0},
    Rotation = {{0, {0, 0, 0}}, {1, {0, 0.15, 0}}}, Colour = Fading(0xD8CBB0, 0.6, 0.1), Shader = Covering "shock",
}
