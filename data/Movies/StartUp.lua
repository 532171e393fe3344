movie = "StartUp.avi"
audio = "music/fanfare"
ignoreAudioSync = true
