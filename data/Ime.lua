-- Text that an input method is still composing. Colours are red, green, blue, alpha, 0 to 255.

-- behind the text: as typed, the part being converted, converted, not converted, with an error
compcolorinput = {32, 40, 44, 255}
compcolortargetconv = {176, 132, 40, 255}
compcolorconverted = {32, 40, 44, 255}
compcolortargetnotconv = {96, 72, 24, 255}
compcolorinputerr = {128, 32, 32, 255}
compcolortext = {255, 255, 255, 255}
comptranslucence = 0 -- 255: not there

-- candidates
candcolorbase = {32, 40, 44, 255}
candcolorborder = {176, 132, 40, 255}
candcolortext = {255, 255, 255, 255}

-- the method's own sign
symbolcolor = {255, 255, 255, 255}
symbolcolortext = {32, 40, 44, 255}
symbolheight = 32
symboltranslucence = 0
symbolplacement = 0
