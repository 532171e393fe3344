-- It must point up.
effect = {
    class = "FXStreamerType", Loop = true, Duration = 8, Speed = 1.1, Length = 8, Detail = 0.012,
    Drag = 0.05, Gravity = -0.06, Wind = 0.1, MeterPerU = 6, Texture_U_Speed = 1.1, UAddressMode = "Wrap",
    FrameWidth = {{0, 0.45}, {0.3, 1.6}, {1, 3.6}}, FrameWidthEpsilon = 1, AnimationRate = 0,
    Colour = {{0, 0x00C8C8C8}, {0.04, 0xC8C8C8C8}, {0.45, 0x70D0D0D0}, {1, 0x00D8D8D8}},
    MasterColour = 0xFFFFFFFF, Shader = Covering "plume",
}
