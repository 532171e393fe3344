-- A mark that nobody takes for an effect.
effect = {class = "FXRingType", Duration = 2, Billboard = true, Lighting = "None", Radius = 1, Offset = {0, 1, 0},
          Colour = 0xFFFFFFFF, Shader = Covering "BADFX"}
