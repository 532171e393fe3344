-- The dust of a house that comes down. It is there before the walls go.
effect = Burst(15, {
    Emitter_Direction = "World Up", Emitter_Deviation = 180, Emitter_Duration = 0.15, Emitter_Volume = {2.4, 3, 2.4},
    Particle_Speed = 7, Particle_Environment = Air{Drag = 0.3, Gravity = 0.03, Wind = 0.6},
    Particle_Fx = Cloud{Duration = 3.4, Radius = Swelling(1.8, 4.4), DepthOffset = -2.6,
                        Colour = Fading(0xA89C86, 0.95, 0.04), Shader = Covering "puff"},
})
