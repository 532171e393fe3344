Bags = {
    EntityExtInfo = { modelName = "Test/Tank" },
    SimTemplateBag = { radius = 1.8 },
    HealthBag = { health = 400, armour = 8 },
    MoveBag = { speed = 6, accel = 4, turnRate = 1.2 },
    CombatBag = { weapon = "weapon\\cannon" },
}
