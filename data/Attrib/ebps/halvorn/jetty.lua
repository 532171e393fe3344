base = "ebps\\halvorn\\oak"
Bags = { EntityExtInfo = { modelName = "halvorn/jetty" }, SimTemplateBag = { radius = 1, category = 5 } }
