base = "ebps\\halvorn\\rock"
Bags = { EntityExtInfo = { modelName = "halvorn/rock_flat" } }
