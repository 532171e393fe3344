include "common/things"
return standing { box = { 2.4, 2, 0.55 }, at = { 0, 0.1, 0 } }
