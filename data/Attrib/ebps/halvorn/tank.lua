Bags = {
    EntityExtInfo = {
        modelName = "halvorn/tank",
        screenName = "$5102",
        icon = "textures/icons/tank",
        sight = 45,
        height = 2.7,
        rider = "halvorn/commander",
        deathAction = "death_vehicle",
        wreckAction = "wreck_vehicle",
    },
    SimTemplateBag = { radius = 2.4, category = 2 },
    HealthBag = { health = 385, armour = 1, corpseSeconds = 45, solidCorpse = true },
    MoveBag = { speed = 6, accel = 4, turnRate = 1.2 },
    CombatBag = { weapon = "weapon\\cannon", turretTurnRate = 1.6 },
}
