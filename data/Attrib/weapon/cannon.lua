Bags = {
    WeaponBag = {
        range = 40, damage = 80, reload = 3, accuracy = 0.8, aimSeconds = 0.5, craterRadius = 2,
        fireAction = "cannon",
        hitAction = "hit_cannon",
        killAction = "kill_cannon",
        armourAction = "hit_cannon_armour",
        panelAction = "hit_cannon_panel",
        groundAction = "impact_cannon",
        waterAction = "impact_cannon_water",
    },
}
