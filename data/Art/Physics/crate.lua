include "common/things"
return loose { mass = 16, friction = 0.7, restitution = 0.25, spinDrag = 0.3, shapes = { { box = { 1, 0.8, 0.8 }, at = { 0, 0.4, 0 } } } }
