-- Firewood and the block to split it on.
include "common/clutter"

return clutter(firewood)
