base = "racebps\\allied_rifle_division"
Bags = { RaceBag = { name = "$5032", keyName = "allies_dominion", flagTexture = "textures/textures_fe/flag_dominion",
    iconTexture = "textures/symbol_dmnn_rewards" } }
