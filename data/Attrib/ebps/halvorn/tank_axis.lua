base = "ebps\\halvorn\\tank"
Bags = { EntityExtInfo = { modelName = "halvorn/tank_axis", rider = "halvorn/commander_axis" } }
