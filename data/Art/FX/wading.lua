-- Around a man in the ford; it must point up.
effect = Stream(3.5, {
    Emitter_Deviation = 0, Particle_Speed = 0, Particle_Environment = Air{Wind = 0},
    Particle_Fx = OnWater{Duration = 1.3, Radius = Swelling(0.3, 1.3), Colour = Fading(0xE6EEF0, 0.5, 0.1),
                          Shader = Covering "ripple"},
})
