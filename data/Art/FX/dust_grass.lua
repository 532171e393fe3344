effect = Combo{TrackDust(0xA39C74, 0.3, 6), TrackClods(0x45482A, 7)}
