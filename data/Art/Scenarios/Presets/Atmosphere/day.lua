-- A clear summer day with some haze in the distance. Every member of the atmosphere's settings can stand here;
-- see src/scene/weather/Atmosphere.h.
sunlightColour = 0xFFFFF0D8
sunlightIntensity = 1
sunInclination = 48
sunDeclination = 168 -- over the right shoulder of the camera as it starts: one sees the lit sides
shadowIntensity = 0.8
soldierIntensity = 0.22
soldierDirection = 250
exposureBlurThreshold = 0.92 -- what is brighter glows

fogTowardsStart = 70
fogTowardsEnd = 420
fogAwayStart = 90
fogAwayEnd = 480
fog1 = { { 0, 0x00E6DCC8 }, { 0.5, 0x60E6DCC8 }, { 1, 0xFFE9E2D2 } } -- towards the sun
fog2 = { { 0, 0x00B8C8D8 }, { 0.5, 0x50B8C8D8 }, { 1, 0xFFC3D2DF } } -- away from it

windAngle = 240
windSpeed = 3
