include "common/things"
return panelled "church"
