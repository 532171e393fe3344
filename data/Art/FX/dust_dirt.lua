effect = Combo{TrackDust(0xAC9878, 0.5, 9), TrackClods(0x54422E, 8)}
