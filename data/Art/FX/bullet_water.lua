-- A bullet in the water; it must point up.
effect = Detail(Combo{
    OnWater{Duration = 0.9, Radius = Swelling(0.1, 1), Colour = Fading(0xE6EEF0, 0.7, 0.05), Shader = Covering "ripple"},
    Burst(4, {
        Emitter_Direction = "World Up", Emitter_Deviation = 16, Emitter_Duration = 0.06,
        Particle_Speed = {{0, 5.5}, {1, 2}}, Particle_Environment = Falling{},
        Particle_Fx = Cloud{Duration = 0.5, Radius = Swelling(0.1, 0.32), DepthOffset = -0.25,
                            Colour = Fading(0xE6EEF0, 1, 0.05), Shader = Covering "grains"},
    }),
})
