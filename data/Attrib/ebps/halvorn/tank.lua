Bags = {
    EntityExtInfo = {
        modelName = "halvorn/tank",
        screenName = "$5102",
        icon = "textures/icons/tank",
        sight = 45,
    },
    SimTemplateBag = { radius = 1.8, category = 2 },
    HealthBag = { health = 400, armour = 8 },
    MoveBag = { speed = 6, accel = 4, turnRate = 1.2 },
    CombatBag = { weapon = "weapon\\cannon" },
}
