Bags = {
    SquadBag = {
        members = { { "ebps\\halvorn\\rifleman", 4 } },
        spacing = 1.5,
        screenName = "$5111",
        icon = "textures/icons/rifles",
        cost = 200,
        buildSeconds = 12,
    },
}
