Bags = {
    RaceBag = {
        name = "$5031",
        keyName = "axis",
        flagTexture = "textures/textures_fe/flag_axis",
        iconTexture = "textures/textures_fe/icon_axis",
        side = 1,
        startSquads = { "sbps\\halvorn\\rifles_axis" },
        startBuilding = "ebps\\halvorn\\headquarters_axis",
    },
}
