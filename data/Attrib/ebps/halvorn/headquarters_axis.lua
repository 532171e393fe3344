base = "ebps\\halvorn\\headquarters"
Bags = {
    EntityExtInfo = { modelName = "halvorn/headquarters_axis" },
    ProducerBag = { squads = { "sbps\\halvorn\\rifles_axis", "sbps\\halvorn\\tank_axis" } },
}
