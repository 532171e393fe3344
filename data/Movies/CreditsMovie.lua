movie = "CreditsMovie.avi"
audio = "music/frontend"
ignoreAudioSync = true
