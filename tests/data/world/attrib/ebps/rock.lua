Bags = {
    EntityExtInfo = { modelName = "Test/Rock" },
    SimTemplateBag = { radius = 3 },
}
