effect = Stream(7, {
    Emitter_Direction = "World Up", Emitter_Deviation = 40, Emitter_InheritVelocity = 0.5, Particle_Speed = 1.4,
    Particle_Environment = Air{Drag = 0.15, Gravity = -0.015},
    Particle_Fx = Cloud{Duration = 1.1, Radius = Swelling(0.15, 0.7), Colour = Fading(0x565A60, 0.5, 0.08),
                        Shader = Covering "wisp"},
})
