include "common/building"
return shutters(0x4E7058, 1.75)
