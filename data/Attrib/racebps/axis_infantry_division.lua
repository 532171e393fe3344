Bags = {
    RaceBag = {
        name = "$5031",
        keyName = "axis",
        flagTexture = "textures/textures_fe/flag_axis",
        iconTexture = "textures/symbol_axis_rewards",
        side = 1,
        startSquads = { "sbps\\halvorn\\rifles_axis" },
        startBuilding = "ebps\\halvorn\\headquarters_axis",
    },
}
