base = "ebps\\halvorn\\house"
Bags = {
    EntityExtInfo = { modelName = "halvorn/farmhouse", height = 7 },
    HealthBag = { health = 1600 },
    BuildingBag = {
        roofAction = "slates_fall",
        faces = {
            { corner = { 2.45, 6.6, 3.2 }, across = { -4.9, 0, 0 }, down = { 0, -6.4, 0 }, columns = 3, rows = 4 }, -- gables
            { corner = { -2.45, 6.6, -3.2 }, across = { 4.9, 0, 0 }, down = { 0, -6.4, 0 }, columns = 3, rows = 4 },
            { corner = { 2.45, 4.7, -3.2 }, across = { 0, 0, 6.4 }, down = { 0, -4.5, 0 }, columns = 4, rows = 3 }, -- sides
            { corner = { -2.45, 4.7, 3.2 }, across = { 0, 0, -6.4 }, down = { 0, -4.5, 0 }, columns = 4, rows = 3 },
            { corner = { 0, 6.6, -3.2 }, across = { 0, 0, 6.4 }, down = { 2.45, -1.9, 0 }, columns = 4, rows = 2 }, -- roof
            { corner = { 0, 6.6, 3.2 }, across = { 0, 0, -6.4 }, down = { -2.45, -1.9, 0 }, columns = 4, rows = 2 },
        },
    },
}
