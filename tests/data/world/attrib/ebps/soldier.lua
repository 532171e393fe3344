Bags = {
    EntityExtInfo = { modelName = "Test/Soldier" },
    SimTemplateBag = { radius = 0.5 },
    HealthBag = { health = 80 },
    MoveBag = { speed = 4 },
    CombatBag = { weapon = "weapon\\rifle" },
}
