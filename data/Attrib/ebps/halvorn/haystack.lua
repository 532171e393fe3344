base = "ebps\\halvorn\\oak"
Bags = { EntityExtInfo = { modelName = "halvorn/haystack" }, SimTemplateBag = { radius = 1.5, category = 5 } }
