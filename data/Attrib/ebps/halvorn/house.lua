Bags = {
    EntityExtInfo = { modelName = "halvorn/house", screenName = "$5105" },
    SimTemplateBag = { radius = 4, category = 5 },
    HealthBag = { health = 600, armour = 4 },
}
