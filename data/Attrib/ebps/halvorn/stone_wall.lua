Bags = {
    EntityExtInfo = { modelName = "halvorn/stone_wall", height = 1.2 },
    SimTemplateBag = { radius = 1.1, category = 5 },
}
