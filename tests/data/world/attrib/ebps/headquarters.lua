Bags = {
    EntityExtInfo = { modelName = "Test/Headquarters" },
    SimTemplateBag = { radius = 6 },
    HealthBag = { health = 1500, armour = 4 },
    ProducerBag = { squads = { "sbps\\rifles", "sbps\\tank" } },
}
