Bags = {
    SquadBag = {
        members = { { "ebps\\halvorn\\rifleman", 4 } },
        spacing = 2,
        screenName = "$5111",
        icon = "textures/icons/rifles",
        cost = 200,
        buildSeconds = 12,
    },
}
