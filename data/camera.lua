-- How the player's camera moves. What is left out stays as the program has it; see docs/modding.md.
FieldOfView = 60 -- degrees, across a picture of 4:3
ClipNear = 0.5
ClipFar = 3000

DistMin = 15
DistMax = 85
DefaultHeight = 50 -- distance from what is looked at: two who shoot at each other fit into the picture
DefaultDeclination = 50 -- how steeply one looks down
DefaultAngle = 45
DeclBelow = 20
DeclAbove = 80
DistMinGround = 3 -- the least height above the ground

SlideTargetRate = 14
SlideDistRate = 9
SlideOrbitRate = 14
SlideDeclRate = 14

-- a second of scrolling moves by so many times the distance
PanScaleMouseDefZ = 1.6
PanScaleMouseMinZ = 1.6
PanScaleKeyboardDefZ = 1.3
PanScaleKeyboardMinZ = 1.5
PanScaleScreenDefZ = 1.3
PanScaleScreenMinZ = 1.5
PanAccelerate = 1.5
PanStartSpeedScalar = 0.8
PanMaxSpeedScalar = 1.6
