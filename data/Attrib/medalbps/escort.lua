Bags = {
    MedalBag = {
        nameKey = "escort",
        name = "$5043",
        description = "$5044",
        detail = "$5045",
        image = "textures/textures_fe/reward_escort",
        unawardedImage = "textures/textures_fe/reward_escort_grey",
        largeImage = "textures/textures_fe/reward_escort_large",
        campaignName = "hvn",
        army = "racebps\\allied_rifle_division.lua",
        reward = 1,
    },
}
