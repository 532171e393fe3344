Bags = {
    MedalBag = {
        nameKey = "escort",
        name = "$5043",
        description = "$5044",
        detail = "$5045",
        image = "textures/icons/medal",
        unawardedImage = "textures/icons/medal",
        largeImage = "textures/icons/medal",
        campaignName = "hvn",
        army = "racebps\\allied_rifle_division.lua",
        reward = 1,
    },
}
