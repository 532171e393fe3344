-- A shell in the ground; it must point up.
local earth = 0x4E3F2E

effect = Combo{
    "shock_wave",
    Debris(5, 0x786044, 0.16, 11),
    Burst(9, {
        Emitter_Direction = "World Up", Emitter_Deviation = 175, Emitter_InnerDeviation = 130, Particle_Speed = 9,
        Particle_Environment = Air{Drag = 0.36},
        Particle_Fx = Cloud{Duration = 2.2, Radius = Swelling(0.6, 2), DepthOffset = -1.2,
                            Colour = Fading(0xA8987A, 0.6, 0.06), Shader = Covering "wisp"},
    }),
    Burst(7, {
        Emitter_Direction = "World Up", Emitter_Deviation = 40, Emitter_Duration = 0.1,
        Particle_Speed = {{0, 15}, {1, 4}}, Particle_Environment = Air{Drag = 0.36, Wind = 1},
        Particle_Fx = Cloud{Duration = 2.1, Radius = Swelling(0.5, 1.7), DepthOffset = -0.8,
                            Colour = Fading(0x74685A, 0.8, 0.06), Shader = Covering "puff"},
    }),
    "fireball",
    Burst(14, {
        Emitter_Direction = "World Up", Emitter_Deviation = {{0, 30}, {1, 85}}, Emitter_Duration = 0.1,
        Particle_Speed = {{0, 14}, {1, 7}}, Particle_Environment = Falling{Gravity = 0.3, Drag = 0.06},
        Particle_Fx = Cloud{Duration = 1, DurationEpsilon = 0.2, Radius = Swelling(0.3, 1.25), DepthOffset = -0.8,
                            SpinZ = 3, Colour = {{0, Tint(earth, 0.7)}, {0.15, Tint(earth, 1)},
                                                 {0.6, Tint(earth, 0.85)}, {1, Tint(earth, 0)}},
                            Shader = Covering "grains"},
    }),
    Detail(Heat{Duration = 0.4, Radius = Swelling(2, 6.5), DepthOffset = -3.5,
                Colour = {{0, 0xC0FFFFFF}, {1, 0x00FFFFFF}}}),
}
