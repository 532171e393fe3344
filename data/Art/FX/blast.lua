-- A shell in the ground; it must point up.
local earth = 0x54432F

effect = Combo{
    "shock_wave",
    Debris(5, 0x947854, 0.16, 11),
    Burst(11, {
        Emitter_Direction = "World Up", Emitter_Deviation = 178, Emitter_InnerDeviation = 140, Particle_Speed = 14,
        Particle_Environment = Air{Drag = 0.36},
        Particle_Fx = Cloud{Duration = 2.2, Radius = Swelling(0.6, 2), DepthOffset = -1.2,
                            Colour = Fading(0xB4A484, 0.6, 0.06), Shader = Covering "wisp"},
    }),
    Burst(9, {
        Emitter_Direction = "World Up", Emitter_Deviation = 55, Emitter_Duration = 0.1,
        Particle_Speed = {{0, 24}, {1, 5}}, Particle_Environment = Air{Drag = 0.36, Gravity = -0.03, Wind = 0.6},
        Particle_Fx = Cloud{Duration = 2.2, Radius = Swelling(0.5, 1.7), DepthOffset = -0.8,
                            Colour = Fading(0x9C8C78, 0.9, 0.06), Shader = Covering "puff"},
    }),
    -- fingers of earth, each with crumbs at its tip
    Burst(11, {
        Emitter_Direction = "World Up", Emitter_Deviation = {{0, 35}, {1, 105}}, Emitter_Duration = 0.06,
        Particle_Speed = {{0, 25}, {1, 13}}, Particle_Environment = Falling{Gravity = 0.3, Drag = 0.2},
        Particle_Fx = Combo{
            Detail(Trail{Duration = 0.7, Length = 0.6, FadeOutTime = 0.3, Lighting = "Default", MeterPerU = 2.5,
                         UAddressMode = "Wrap", FrameWidth = {{0, 0.5}, {0.3, 1.3}, {1, 1.5}}, Detail = 0.2,
                         Colour = {{0, Tint(earth, 0)}, {0.15, Tint(earth, 1)}, {1, Tint(earth, 0.3)}},
                         Shader = Covering "plume"}),
            Cloud{Duration = 1.15, DurationEpsilon = 0.2, Radius = Swelling(0.3, 1.3), DepthOffset = -0.8, SpinZ = 3,
                  Colour = {{0, Tint(earth, 0.7)}, {0.15, Tint(earth, 1)}, {0.65, Tint(earth, 0.9)}, {1, Tint(earth, 0)}},
                  Shader = Covering "grains"},
        },
    }),
    "fireball",
    Detail(Heat{Duration = 0.4, Radius = Swelling(2, 6.5), DepthOffset = -3.5,
                Colour = {{0, 0xC0FFFFFF}, {1, 0x00FFFFFF}}}),
}
