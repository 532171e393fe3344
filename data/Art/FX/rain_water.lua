-- It must point up.
effect = Detail(OnWater{Duration = 0.8, Radius = Swelling(0.05, 0.55), Colour = Fading(0xE6EEF0, 0.7, 0.05),
                        Shader = Covering "ripple"})
