-- A cart, firewood and churns.
include "common/clutter"

return clutter(hand_cart, firewood, milk_churns)
