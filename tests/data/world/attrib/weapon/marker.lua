Bags = {
    WeaponBag = { range = 40, damage = 9, reload = 1, accuracy = 0.5, fireAction = "fire", armourAction = "dent",
        groundAction = "miss" },
}
