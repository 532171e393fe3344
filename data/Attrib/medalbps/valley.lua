Bags = {
    MedalBag = {
        nameKey = "valley",
        name = "$6680",
        description = "$6681",
        detail = "$6682",
        image = "textures/medals/valley",
        unawardedImage = "textures/medals/valley_unawarded",
        largeImage = "textures/medals/valley_large",
        campaignName = "hvn",
    },
}
