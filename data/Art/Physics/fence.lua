include "common/things"
return standing { box = { 2.4, 1.4, 0.3 }, at = { 0, 0, 0 } }
