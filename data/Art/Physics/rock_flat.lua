include "common/things"
return standing { sphere = 2.3, at = { 0, -1.2, 0 } }
