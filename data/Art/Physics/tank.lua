include "common/tank"
return tank({ 0, 1.6, 0.2 }, { 0, 2, 3.45 })
