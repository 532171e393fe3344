effect = TrackDust(0xCDBC98, 0.6, 11)
