-- A shell in the water; it must point up.
local spray = 0xE6EEF0

effect = Combo{
    OnWater{Duration = 2.2, Radius = Swelling(0.8, 5.5), Colour = Fading(spray, 0.6, 0.05), Shader = Covering "ripple"},
    OnWater{Duration = 3, Radius = Swelling(1, 3.2), Colour = Fading(spray, 0.9, 0.05), Shader = Covering "foam"},
    Burst(7, {
        Emitter_Direction = "World Up", Emitter_Deviation = 120, Particle_Speed = 6,
        Particle_Environment = Air{Drag = 0.35},
        Particle_Fx = Cloud{Duration = 1.8, Radius = Swelling(0.6, 1.9), DepthOffset = -1.2,
                            Colour = Fading(spray, 0.5, 0.1), Shader = Covering "wisp"},
    }),
    Burst(22, {
        Emitter_Direction = "World Up", Emitter_Deviation = {{0, 10}, {1, 55}}, Emitter_Duration = 0.16,
        Particle_Speed = {{0, 15}, {1, 5}}, Particle_Environment = Falling{Gravity = 0.28, Drag = 0.05},
        Particle_Fx = Cloud{Duration = 1.15, DurationEpsilon = 0.2, Radius = Swelling(0.35, 1.2), DepthOffset = -0.7,
                            Colour = Fading(spray, 1, 0.04), Shader = Covering "grains"},
    }),
    Light{Duration = 0.15, Radius = 9, Offset = {0, 1.5, 0}, Colour = 0xFFFFD8A0,
          Intensity_Multiplier = {{0, 1.5}, {1, 0}}},
}
