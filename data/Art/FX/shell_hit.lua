-- A shell on armour or a wall; it must point up.
effect = Combo{
    Burst(6, {
        Emitter_Direction = "World Up", Emitter_Deviation = 150, Particle_Speed = 10,
        Particle_Environment = Air{Drag = 0.45, Gravity = -0.05, Wind = 1},
        Particle_Fx = Cloud{Duration = 1.6, Radius = Swelling(0.5, 1.5), DepthOffset = -1,
                            Colour = Fading(0x746E68, 0.9, 0.1), Shader = Covering "puff"},
    }),
    "fireball",
    Detail(Combo{"sparks"}),
}
