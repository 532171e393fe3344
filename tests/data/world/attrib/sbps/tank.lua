Bags = { SquadBag = { members = { { "ebps\\tank", 1 } }, cost = 450, buildSeconds = 25 } }
