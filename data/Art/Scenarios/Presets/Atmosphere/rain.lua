-- Steady rain under a grey sky.
sunlightColour = 0xFFC8D0D8
sunlightIntensity = 0.45
sunInclination = 60
sunDeclination = 200
shadowIntensity = 0.4
soldierIntensity = 0.2
soldierDirection = 250

fogTowardsStart = 30
fogTowardsEnd = 260
fogAwayStart = 30
fogAwayEnd = 260
fog1 = { { 0, 0x00A8B0B8 }, { 1, 0xFFA8B0B8 } }
fog2 = { { 0, 0x00A0A8B0 }, { 1, 0xFFA0A8B0 } }

rainDensity = 0.7
rainSplashDensity = 1
rainSplashDistance = 40
windAngle = 250
windSpeed = 5
