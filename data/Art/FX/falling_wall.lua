effect = FallingPanel(0xE8DCC0, 0xC8BCA4)
