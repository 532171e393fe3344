Bags = {
    WeaponBag = {
        range = 30, damage = 9, reload = 1, accuracy = 0.75, aimSeconds = 1.5,
        fireAction = "rifle",
        armourAction = "hit_rifle_armour",
        panelAction = "hit_rifle_panel",
        groundAction = "impact_rifle",
        waterAction = "impact_rifle_water",
    },
}
