include "common/building"
return door_leaf(0x7A3A2C)
