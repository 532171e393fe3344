-- A bullet in the ground.
effect = Detail(Combo{
    Burst(2, {
        Emitter_Direction = "World Up", Emitter_Deviation = 40, Particle_Speed = 2.5,
        Particle_Environment = Air{Drag = 0.4},
        Particle_Fx = Cloud{Duration = 0.8, Radius = Swelling(0.25, 0.8), DepthOffset = -0.35,
                            Colour = Fading(0xD0C2A4, 1, 0.05), Shader = Covering "wisp"},
    }),
    Burst(3, {
        Emitter_Direction = "World Up", Emitter_Deviation = 35, Emitter_Duration = 0.05,
        Particle_Speed = {{0, 5}, {1, 2.5}}, Particle_Environment = Falling{},
        Particle_Fx = Cloud{Duration = 0.45, Radius = Swelling(0.18, 0.5), DepthOffset = -0.25,
                            Colour = Fading(0x54442F, 1, 0.05), Shader = Covering "grains"},
    }),
})
