effect = FallingPanel(0x707880, 0x989490)
