-- What lies around on the ground, as much as the model detail allows; see docs/ground.md.
ObjectsPath = "art/models/litter"
ObjectHeightOffset = 0.01
MaximumDistanceToCamera = 80
AverageTerrainSize = 110 -- a smaller one makes it denser

-- A material of the ground, the chance in percent that a try there leaves something, and the models.
MaterialID_Mappings = {
    { "gravel", 100, { "stones" } },
    { "rock", 100, { "stones" } },
    { "sand", 50, { "stones", "twig" } },
    { "dirt", 70, { "stones", "stones", "twig" } },
    { "drygrass", 15, { "stones", "twig" } },
    { "grass", 8, { "twig" } },
}
