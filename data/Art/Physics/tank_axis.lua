include "common/tank"
return tank({ 0, 1.55, 0.05 }, { 0, 1.9, 3.95 })
