effect = Combo{TrackDust(0xB4AC86, 0.38, 6), TrackClods(0x45482A, 7)}
