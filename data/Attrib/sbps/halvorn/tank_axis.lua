base = "sbps\\halvorn\\tank"
Bags = { SquadBag = { members = { { "ebps\\halvorn\\tank_axis", 1 } } } }
