-- Texture levels that are left out, for each value of the setting "textureDetail", the richest first. The first
-- folder whose text occurs in a texture's name counts; what lies elsewhere is loaded whole.
local models, effects, ground = "art\\models", "art\\fx", "art\\scenarios\\textures"
local badges = { dir = "_team", 0 } -- dyed for each player, which needs their full size

configurations = {
    {},
    { badges, { dir = models, 1 } },
    { badges, { dir = models, 1 }, { dir = effects, 1 }, { dir = ground, 1 } },
    { badges, { dir = models, 2 }, { dir = effects, 2 }, { dir = ground, 1 } },
}
