Bags = {
    WeaponBag = {
        range = 30, damage = 80, reload = 1.5, accuracy = 0.7, aimSeconds = 0.3, craterRadius = 2,
        fireAction = "cannon",
        hitAction = "hit_cannon",
        killAction = "kill_cannon",
        armourAction = "hit_cannon_armour",
        panelAction = "hit_cannon_panel",
        groundAction = "impact_cannon",
        waterAction = "impact_cannon_water",
    },
}
