-- A drop that bursts.
effect = Cloud{LOD = "High", Duration = 0.25, Radius = Swelling(0.05, 0.2), Offset = {0, 0.08, 0}, DepthOffset = -0.15,
               Colour = Fading(0xDCE6F0, 0.9, 0.1), Shader = Covering "grains"}
