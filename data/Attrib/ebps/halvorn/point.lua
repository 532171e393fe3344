Bags = {
    EntityExtInfo = {
        modelName = "halvorn/point",
        screenName = "$5104",
        icon = "textures/icons/point",
        sight = 20,
        height = 5,
    },
    SimTemplateBag = { radius = 1.5, category = 4 },
    CaptureBag = { radius = 8, seconds = 6, income = 10, incomeSeconds = 5 },
}
