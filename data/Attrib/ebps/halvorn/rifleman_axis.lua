base = "ebps\\halvorn\\rifleman"
Bags = { EntityExtInfo = { modelName = "halvorn/rifleman_axis" } }
