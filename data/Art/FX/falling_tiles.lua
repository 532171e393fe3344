effect = FallingPanel(0xC87850, 0xA8907C)
