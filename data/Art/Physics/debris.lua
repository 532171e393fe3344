-- One size for all pieces, whatever their effect makes of the model.
include "common/things"

local piece = loose { mass = 12, friction = 0.9, restitution = 0.3, spinDrag = 0.4, maxSpin = 14, shapes = { { box = { 0.34, 0.14, 0.24 } } } }
piece.folder = "art\\fx"
return piece
