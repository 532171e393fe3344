Bags = {
    RaceBag = {
        name = "$5030",
        keyName = "allies",
        flagTexture = "textures/textures_fe/flag_allies",
        iconTexture = "textures/symbol_allied_rewards",
        side = 0,
        startSquads = { "sbps\\halvorn\\rifles" },
        startBuilding = "ebps\\halvorn\\headquarters",
    },
}
