-- Behind the main menu. It has no sound of its own: the menu's music plays.
movie = "FEMovie.avi"
audio = ""
