base = "ebps\\halvorn\\house"
Bags = { EntityExtInfo = { modelName = "halvorn/farmhouse", height = 7 } }
