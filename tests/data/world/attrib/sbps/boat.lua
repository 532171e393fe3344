Bags = { SquadBag = { members = { { "ebps\\boat", 1 } } } }
