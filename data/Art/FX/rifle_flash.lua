-- At the muzzle, pointing along the shot.
effect = Combo{
    Detail(Burst(2, {
        Emitter_Deviation = 25, Particle_Speed = 4, Particle_Environment = Air{Drag = 0.5, Gravity = -0.02},
        Particle_Fx = Cloud{Duration = 0.9, Radius = Swelling(0.12, 0.55), Colour = Fading(0xD8D8D4, 0.5, 0.08),
                            Shader = Covering "wisp"},
    })),
    Beam{Duration = 0.08, Length = 1.1, LengthEpsilon = 0.25, Width = 0.5,
         Colour = {{0, 0xFFFFFFFF}, {1, 0x80FFC080}}, Shader = Shining "jet"},
    Glint{Duration = 0.08, Radius = {{0, 0.45}, {1, 0.3}}, Offset = {0, 0.2, 0}, DepthOffset = -0.2,
          Colour = {{0, 0xFFFFFFFF}, {1, 0x80FFC080}}, Shader = Shining "flash"},
    Detail(Light{Duration = 0.09, Radius = 5, Offset = {0, 0.4, 0}, Colour = 0xFFFFB868,
                 Intensity_Multiplier = {{0, 0.85}, {1, 0.3}}}),
}
