base = "racebps\\axis_infantry_division"
Bags = { RaceBag = { name = "$5033", keyName = "axis_vanguard", flagTexture = "textures/textures_fe/flag_vanguard",
    iconTexture = "textures/symbol_vngd_rewards" } }
