effect = Combo{TrackDust(0xBCA888, 0.6, 9), TrackClods(0x54422E, 8)}
