Bags = {
    WeaponBag = {
        range = 30, damage = 6, reload = 1, accuracy = 0.75, aimSeconds = 0.7,
        fireAction = "rifle",
    },
}
