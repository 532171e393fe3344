Bags = {
    EntityExtInfo = { modelName = "halvorn/rock" },
    SimTemplateBag = { radius = 2, category = 5 },
}
