Bags = { WeaponBag = { range = 40, damage = 80, reload = 3, accuracy = 0.8, fireAction = "cannon", craterRadius = 2 } }
