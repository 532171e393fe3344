base = "ebps\\tank"
Bags = {
    EntityExtInfo = { rider = "Test/Commander", deathAction = "blow_up", wreckAction = "burn" },
    HealthBag = { corpseSeconds = 10, solidCorpse = true },
    CombatBag = { weapon = "weapon\\marker", turretTurnRate = 1 },
}
