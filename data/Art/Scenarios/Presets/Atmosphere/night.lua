-- Moonlight, bright enough to play by.
timeOfDay = 23
sunlightColour = 0xFF8FAEF0
sunlightIntensity = 0.8
sunInclination = 52
sunDeclination = 230
shadowIntensity = 0.75
desaturation = 0.3
ambient = { { 0.7, 0.92, 1.6 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 }, { 0, 0, 0 } }
exposureBlurThreshold = 0.6
soldierColour = 0xFFB8C8F0
soldierIntensity = 0.4
soldierDirection = 250

fogTowardsStart = 50
fogTowardsEnd = 300
fogAwayStart = 50
fogAwayEnd = 300
fog1 = { { 0, 0x001A2440 }, { 1, 0xFF1E2A48 } }
fog2 = { { 0, 0x000E1528 }, { 1, 0xFF111A30 } }

windAngle = 260
windSpeed = 2
