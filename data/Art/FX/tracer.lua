-- As long as the shot. The beam stands still; its picture, a sixth as long, runs down it.
effect = Beam{
    Duration = 0.16, Width = 0.22, Texture_U_Repeat = 6, Texture_U_Offset = {{0, -0.6}, {1, 5.6}},
    Colour = 0xFFFFE8C0, Shader = Shining "streak",
}
