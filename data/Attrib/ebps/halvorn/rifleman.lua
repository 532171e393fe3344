Bags = {
    EntityExtInfo = {
        modelName = "halvorn/rifleman",
        screenName = "$5101",
        icon = "textures/icons/rifles",
        sight = 45,
        height = 2.1,
    },
    SimTemplateBag = { radius = 0.65, category = 1 },
    HealthBag = { health = 80, cover = 0.25, corpseSeconds = 20 },
    MoveBag = { speed = 4 },
    CombatBag = { weapon = "weapon\\rifle" },
}
