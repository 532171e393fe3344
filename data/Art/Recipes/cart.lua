-- A hand cart beside the churns that it fetches.
include "common/clutter"

return clutter(hand_cart, milk_churns)
