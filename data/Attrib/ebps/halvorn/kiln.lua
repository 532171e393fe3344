base = "ebps\\halvorn\\oak"
Bags = { EntityExtInfo = { modelName = "halvorn/kiln" }, SimTemplateBag = { radius = 1, category = 5 } }
