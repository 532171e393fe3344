include "common/building"
return shutters(0x54708A, 1.5)
