Bags = {
    EntityExtInfo = { modelName = "halvorn/oak" },
    SimTemplateBag = { radius = 0.5, category = 5 },
}
