base = "ebps\\halvorn\\stone_wall"
Bags = { EntityExtInfo = { modelName = "halvorn/fence" } }
