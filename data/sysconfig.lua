-- What the options of a match go back to. Shadows, effects and the like stay as they were chosen for the machine.
SquadControl = 0
MouseScroll = 127
StickySelection = 0
SquadEventCues = 1
ShowPaths = 1
ShowSubtitles = 1
PlayerColour = 0
MasterVolume = 255
MusicVolume = 255
SpeechVolume = 255
SfxVolume = 255
ScreenGamma = 3
ModelDetail = 256
