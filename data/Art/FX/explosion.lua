-- The end of a vehicle or a building; it must point up.
effect = Combo{
    "shock_wave",
    Debris(9, 0x8C8880, 0.3, 14),
    Burst(16, {
        Emitter_Direction = "World Up", Emitter_Deviation = 180, Emitter_InnerDeviation = 165, Particle_Speed = 24,
        Particle_Environment = Air{Drag = 0.36, Position = "SURFACE"},
        Particle_Fx = Cloud{Duration = 2.6, Radius = Swelling(0.9, 2.6), DepthOffset = -1.7,
                            Colour = Fading(0xA09278, 0.55, 0.06), Shader = Covering "wisp"},
    }),
    Burst(18, {
        Emitter_Direction = "World Up", Emitter_Deviation = 130, Emitter_Duration = 0.4, Emitter_Volume = {1, 1, 1},
        Particle_Speed = {{0, 19}, {1, 6}}, Particle_Environment = Air{Drag = 0.3, Gravity = -0.12, Wind = 0.7},
        Particle_Fx = Cloud{Duration = 3, Radius = Swelling(0.9, 2.5), DepthOffset = -0.8,
                            Colour = Fading(0x5C5650, 0.95, 0.1), Shader = Covering "puff"},
    }),
    -- burning pieces, each with its smoke
    Detail(Burst(5, {
        Emitter_Direction = "World Up", Emitter_Deviation = 110, Emitter_InnerDeviation = 30, Particle_Speed = 14,
        Particle_Environment = Falling{CollisionResponse = "STICK"},
        Particle_Fx = Combo{
            Trail{Duration = 1.7, Length = 0.7, FadeOutTime = 0.45, Lighting = "Default", MeterPerU = 3,
                  UAddressMode = "Wrap", FrameWidth = {{0, 0.6}, {0.4, 1.8}, {1, 2}}, Detail = 0.15,
                  Colour = {{0, 0xD0403C38}, {0.4, 0x90585450}, {1, 0x00686460}}, Shader = Covering "plume"},
            Flame{Duration = 1.1, Radius = {{0, 0.45}, {1, 0.15}}, DepthOffset = -0.3, SpinZ = 25,
                  Colour = {{0, 0xFFFFFFFF}, {0.7, 0xE0FFB070}, {1, 0x00FF6020}}, Shader = Shining "fire"},
        },
    })),
    -- the fuel goes up after the first bang
    Burst(13, {
        Emitter_Direction = "World Up", Emitter_Deviation = {{0, 150}, {1, 40}}, Emitter_Duration = 0.3,
        Emitter_Volume = {1.2, 1.2, 1.2}, Particle_Speed = 13, Particle_Environment = Air{Drag = 0.42, Gravity = -0.2},
        Particle_Fx = Flame{Duration = 0.85, Radius = Swelling(0.8, 2.1), DepthOffset = -1.6, SpinZ = 3,
                            Colour = {{0, 0xFFFFFFFF}, {0.3, 0xF8FFE8D0}, {0.6, 0xC8987050}, {1, 0x00181210}},
                            Shader = Covering "fire"},
    }),
    Combo{"fireball", "sparks",
          Light{Duration = 1.2, Radius = 20, Offset = {0, 3.5, 0}, Colour = 0xFFFF8C38,
                Intensity_Multiplier = {{0, 0.4}, {0.25, 1}, {1, 0}}}},
    Detail(Heat{Duration = 0.6, Radius = Swelling(3, 9), DepthOffset = -5, Colour = {{0, 0xD0FFFFFF}, {1, 0x00FFFFFF}}}),
}
