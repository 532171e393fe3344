Bags = {
    EntityExtInfo = { modelName = "Test/Point" },
    SimTemplateBag = { radius = 0.5 },
    CaptureBag = { radius = 8, seconds = 6, income = 10, incomeSeconds = 5 },
}
