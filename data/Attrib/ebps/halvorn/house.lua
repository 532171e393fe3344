Bags = {
    EntityExtInfo = {
        modelName = "halvorn/house",
        screenName = "$5105",
        height = 5,
        deathAction = "death_building",
        wreckAction = "wreck_building",
    },
    SimTemplateBag = { radius = 4, category = 5 },
    HealthBag = { health = 1200, armour = 7, corpseSeconds = 3600, solidCorpse = true }, -- the ruin stays
    BuildingBag = {
        panelHealth = 60,
        wallAction = "wall_falls",
        roofAction = "tiles_fall",
        faces = {
            { corner = { 2.4, 5.3, 3.1 }, across = { -4.8, 0, 0 }, down = { 0, -4.8, 0 }, columns = 3, rows = 4 }, -- gables
            { corner = { -2.4, 5.3, -3.1 }, across = { 4.8, 0, 0 }, down = { 0, -4.8, 0 }, columns = 3, rows = 4 },
            { corner = { 2.4, 2.9, -3.1 }, across = { 0, 0, 6.2 }, down = { 0, -2.4, 0 }, columns = 4, rows = 2 }, -- sides
            { corner = { -2.4, 2.9, 3.1 }, across = { 0, 0, -6.2 }, down = { 0, -2.4, 0 }, columns = 4, rows = 2 },
            { corner = { 0, 5.3, -3.1 }, across = { 0, 0, 6.2 }, down = { 2.4, -2.4, 0 }, columns = 4, rows = 2 }, -- roof
            { corner = { 0, 5.3, 3.1 }, across = { 0, 0, -6.2 }, down = { -2.4, -2.4, 0 }, columns = 4, rows = 2 },
        },
    },
}
