include "common/building"
return door_leaf(0x4E7058)
