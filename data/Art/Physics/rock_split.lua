include "common/things"
return standing { sphere = 1.7, at = { 0, 0.3, 0 } }
