Bags = {
    MedalBag = {
        nameKey = "village",
        name = "$5040",
        description = "$5041",
        detail = "$5042",
        image = "textures/textures_fe/medal_village",
        unawardedImage = "textures/textures_fe/medal_village_grey",
        largeImage = "textures/textures_fe/medal_village_large",
        campaignName = "hvn",
    },
}
