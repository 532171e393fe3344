base = "ebps\\halvorn\\house"
Bags = {
    EntityExtInfo = { modelName = "halvorn/church", height = 17, deathAction = "death_church" },
    SimTemplateBag = { radius = 6 },
    HealthBag = { health = 3200 },
    BuildingBag = {
        roofAction = "slates_fall",
        faces = {
            { corner = { 3.2, 8.2, 5.5 }, across = { -6.4, 0, 0 }, down = { 0, -8, 0 }, columns = 4, rows = 5 }, -- gables
            { corner = { -3.2, 8.2, -5.5 }, across = { 6.4, 0, 0 }, down = { 0, -8, 0 }, columns = 4, rows = 5 },
            { corner = { 3.2, 4.6, -5.5 }, across = { 0, 0, 11 }, down = { 0, -4.4, 0 }, columns = 6, rows = 3 }, -- sides
            { corner = { -3.2, 4.6, 5.5 }, across = { 0, 0, -11 }, down = { 0, -4.4, 0 }, columns = 6, rows = 3 },
            { corner = { 0, 8.2, -5.5 }, across = { 0, 0, 11 }, down = { 3.2, -3.6, 0 }, columns = 6, rows = 3 }, -- roof
            { corner = { 0, 8.2, 5.5 }, across = { 0, 0, -11 }, down = { -3.2, -3.6, 0 }, columns = 6, rows = 3 },
        },
    },
}
