Bags = {
    EntityExtInfo = {
        modelName = "halvorn/headquarters",
        screenName = "$5103",
        icon = "textures/icons/headquarters",
        sight = 50,
        height = 5,
        deathAction = "death_building",
        wreckAction = "wreck_building",
    },
    SimTemplateBag = { radius = 6, category = 3 },
    HealthBag = { health = 1500, armour = 7, corpseSeconds = 120, solidCorpse = true },
    ProducerBag = { squads = { "sbps\\halvorn\\rifles", "sbps\\halvorn\\tank" } },
}
