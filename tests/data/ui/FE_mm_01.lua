-- The main menu as the program shows it: panelcheck --draw FEMovie+FE_mm_01 picture.jpg --fill this
widgets = { ctmMovie = "FEMovie", lblVersion = "2.600.0", btn_campaignName_1 = "The Halvorn Valley" }
pointer = { 0.2, 0.46 }
