base = "ebps\\halvorn\\oak"
Bags = { EntityExtInfo = { modelName = "halvorn/apple" } }
