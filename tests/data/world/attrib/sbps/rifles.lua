Bags = { SquadBag = { members = { { "ebps\\soldier", 4 } }, spacing = 1.5, cost = 200, buildSeconds = 12 } }
