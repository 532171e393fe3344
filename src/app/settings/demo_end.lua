-- When the match is over.
quit()
