include "common/things"
return panelled "house"
