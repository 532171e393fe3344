-- A bullet on whatever stands in its way.
effect = Detail(Combo{
    Cloud{Duration = 0.5, Radius = Swelling(0.15, 0.55), DepthOffset = -0.7, Colour = Fading(0xB0A898, 0.7, 0.05),
          Shader = Covering "wisp"},
    Glint{Duration = 0.07, Radius = 0.28, DepthOffset = -0.7, Colour = {{0, 0xFFFFFFFF}, {1, 0x60FFC080}},
          Shader = Shining "flash"},
})
