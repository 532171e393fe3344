include "common/things"
return trunk(0.25)
