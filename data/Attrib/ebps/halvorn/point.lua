Bags = {
    EntityExtInfo = {
        modelName = "halvorn/point",
        screenName = "$5104",
        icon = "textures/icons/point",
        sight = 20,
    },
    SimTemplateBag = { radius = 0.5, category = 4 },
    CaptureBag = { radius = 8, seconds = 6, income = 10, incomeSeconds = 5 },
}
