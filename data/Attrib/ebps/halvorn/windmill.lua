base = "ebps\\halvorn\\oak"
Bags = { EntityExtInfo = { modelName = "halvorn/windmill" }, SimTemplateBag = { radius = 3, category = 5 } }
