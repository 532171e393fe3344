-- Stands in for every effect that can't be loaded. The game does not start without it.
effect = Combo{}
