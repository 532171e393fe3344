Bags = {
    SquadBag = {
        members = { { "ebps\\halvorn\\tank", 1 } },
        screenName = "$5112",
        icon = "textures/icons/tank",
        cost = 400,
        buildSeconds = 25,
    },
}
