include "common/things"
return loose { mass = 16, friction = 0.6, restitution = 0.3, spinDrag = 0.45,
               shapes = { { cylinder = 0.3, from = { 0, 0, 0 }, to = { 0, 0.9, 0 } } } }
