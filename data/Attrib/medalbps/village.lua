Bags = {
    MedalBag = {
        nameKey = "village",
        name = "$5040",
        description = "$5041",
        detail = "$5042",
        image = "textures/medals/village",
        unawardedImage = "textures/medals/village_unawarded",
        largeImage = "textures/medals/village_large",
        campaignName = "hvn",
    },
}
