-- The short fur of meadows, at the best terrain detail; see docs/ground.md.
ShellSpacing = 0.025 -- units between two layers
ShellBlendType = 1 -- the textures tint the ground; 0 mixes them with it
ShellBlendFactor = 1
Shells = { "green", "dry" }
MaterialID_Mappings = { { "grass", 0 }, { "drygrass", 1 } }
