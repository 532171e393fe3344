base = "ebps\\soldier"
Bags = { MoveBag = { canSwim = true } }
