include "common/things"
return standing(
    { cylinder = 1.55, from = { 0, -1, 0 }, to = { 0, 0.5, 0 } },
    { box = { 0.9, 1.3, 0.9 }, at = { -0.85, 0.65, 0.35 } },
    { capsule = 0.06, from = { 0, 0, 0 }, to = { 0, 5.8, 0 } })
