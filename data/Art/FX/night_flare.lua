-- A signal rocket: it climbs, then burns as it sinks and drifts.
local burn = 7

effect = Burst(1, {
    Emitter_Direction = "World Up", Emitter_Deviation = 10, Particle_Speed = 27,
    Particle_Environment = Air{Drag = 0.2, Gravity = 0.022, Wind = 0.5},
    Particle_Fx = Combo{
        Trail{Duration = burn, Length = 2.5, FadeOutTime = 0.7, Lighting = "Default", MeterPerU = 3,
              UAddressMode = "Wrap", FrameWidth = {{0, 0.2}, {0.35, 1.3}, {1, 1.5}}, Billboard = "FakeBillboard",
              Colour = {{0, 0xA0F0F0F0}, {0.4, 0x60E0E0E0}, {1, 0x00E0E0E0}}, Shader = Covering "plume"},
        Glint{Duration = burn, Radius = 1.1, DepthOffset = -0.3, Shader = Shining "glow",
              Colour = {{0, 0xFFFFD8A0}, {0.1, 0xFFFFFFF0}, {0.85, 0xFFFFF0D0}, {1, 0x00FF8040}}},
        Light{Duration = burn, Radius = 30, Colour = 0xFFFFF0D0,
              Intensity_Multiplier = {{0, 0}, {0.1, 1}, {0.2, 0.88}, {0.3, 1}, {0.45, 0.86}, {0.6, 0.96},
                                      {0.8, 0.8}, {1, 0}, mode = "smooth"}},
        LensFlare{
            {Offset = 1, Scale = 0.2, Rotation = 1, Shader = Shining "rays"},
            {Offset = 1, Scale = 0.14, Rotation = 0, Shader = Shining "glow"},
            Duration = burn, OcclusionRadius = 0.3, DistanceScaleStart = 25, DistanceScaleRange = 160,
            FadeInTime = 0.2, FadeOutTime = 0.2, FadeInTimeOpposite = 0.2, FadeOutTimeOpposite = 0.2,
            Colour = {{0, 0x00FFE8C0}, {0.1, 0xF0FFF0D8}, {0.8, 0xD0FFE8C0}, {1, 0x00FFA060}},
        },
        -- its ghosts in the lens are much fainter, and a flare has one colour
        Detail(LensFlare{
            {Offset = 0.55, Scale = 0.035, Rotation = 0, Shader = Shining "halo"},
            {Offset = -0.25, Scale = 0.06, Rotation = 0, Shader = Shining "halo"},
            {Offset = -0.55, Scale = 0.025, Rotation = 0, Shader = Shining "disc"},
            {Offset = -0.9, Scale = 0.1, Rotation = 0, Shader = Shining "halo"},
            Duration = burn, OcclusionRadius = 0.3, DistanceScaleStart = 25, DistanceScaleRange = 160,
            FadeInTime = 0.6, FadeOutTime = 0.2, FadeInTimeOpposite = 0.3, FadeOutTimeOpposite = 0.2,
            Colour = {{0, 0x00A0D0C0}, {0.15, 0x18A0D0C0}, {0.8, 0x14A0D0C0}, {1, 0x00A0D0C0}},
        }),
    },
})
