Bags = { EntityExtInfo = { modelName = "Test/Sheltered" }, HealthBag = { health = 10000, cover = 0.5 } }
