-- What every explosion begins with.
effect = Combo{
    Burst(11, {
        Emitter_Direction = "World Up", Emitter_Deviation = 150, Emitter_Volume = {0.5, 0.5, 0.5},
        Emitter_Duration = 0.04, Particle_Speed = {{0, 13}, {1, 3}},
        Particle_Environment = Air{Drag = 0.55, Gravity = -0.12},
        Particle_Fx = Flame{Duration = 0.42, Radius = Swelling(0.5, 1.25), DepthOffset = -1.2,
                            Colour = {{0, 0xFFFFFFFF}, {0.3, 0xF0FFE8D0}, {0.6, 0xB0987050}, {1, 0x00201410}},
                            Shader = Covering "fire"},
    }),
    Glint{Duration = 0.13, Radius = {{0, 2}, {1, 3}}, DepthOffset = -2,
          Colour = {{0, 0xFFFFFFFF}, {1, 0x00FFA050}}, Shader = Shining "flash"},
    Glint{Duration = 0.4, Radius = 4, DepthOffset = -3, Colour = {{0, 0x70FFB060}, {1, 0x00FF5010}},
          Shader = Shining "glow"},
    Light{Duration = 0.55, Radius = 12, Offset = {0, 3, 0}, Colour = {{0, 0xFFFFB060}, {1, 0xFFFF6820}},
          Intensity_Multiplier = {{0, 1.2}, {0.3, 0.9}, {1, 0}}},
}
