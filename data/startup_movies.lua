-- Played one after the other when the game starts, unless the option "nomovies" is given.
movies = { "StartUp" }
