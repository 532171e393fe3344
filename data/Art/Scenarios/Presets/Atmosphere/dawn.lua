-- A low, warm sun, and mist in the valley.
timeOfDay = 6.5
sunlightColour = 0xFFFFC08C
sunlightIntensity = 2 -- it shines flatly on the ground
sunInclination = 22
sunDeclination = 95
shadowIntensity = 0.7
ambientFactor = 1
soldierIntensity = 0.3
soldierDirection = 250
exposureBlurThreshold = 0.85

fogTowardsStart = 30
fogTowardsEnd = 300
fogAwayStart = 45
fogAwayEnd = 340
fog1 = { { 0, 0x00F2C49A }, { 0.5, 0x80F2C49A }, { 1, 0xFFF6D2AE } }
fog2 = { { 0, 0x00A9A4BC }, { 0.5, 0x70A9A4BC }, { 1, 0xFFB9B2C4 } }

windAngle = 200
windSpeed = 1.2
