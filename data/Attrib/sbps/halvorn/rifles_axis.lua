base = "sbps\\halvorn\\rifles"
Bags = { SquadBag = { members = { { "ebps\\halvorn\\rifleman_axis", 4 } } } }
