Bags = { WeaponBag = { range = 40, damage = 80, reload = 3, accuracy = 0.7, craterRadius = 2 } }
