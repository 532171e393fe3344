Bags = {
    EntityExtInfo = {
        modelName = "halvorn/house",
        screenName = "$5105",
        height = 5,
        deathAction = "death_building",
        wreckAction = "wreck_building",
    },
    SimTemplateBag = { radius = 4, category = 5 },
    HealthBag = { health = 600, armour = 4, corpseSeconds = 120, solidCorpse = true },
}
