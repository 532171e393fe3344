Bags = {
    EntityExtInfo = { modelName = "halvorn/tank_wreck", height = 2.2 },
    SimTemplateBag = { radius = 2, category = 5 },
}
