-- Glowing splinters that skip over the ground.
effect = Burst(14, {
    Emitter_Direction = "World Up", Emitter_Deviation = 170, Emitter_Duration = 0.04,
    Particle_Speed = {{0, 17}, {1, 8}},
    Particle_Environment = Falling{Drag = 0.1, Gravity = 0.3, CollisionResponse = "BOUNCE", Bounce = 0.4},
    Particle_Fx = Trail{Duration = 0.6, Length = 0.07, LengthEpsilon = 0.4, FadeOutTime = 0.35, FrameWidth = 0.11,
                        WidthEpsilon = 0.4, Colour = {{0, 0xFFFFF0C0}, {0.4, 0xE0FFB040}, {1, 0x00FF5010}},
                        Shader = Shining "line"},
})
