-- Keeps the player's hands off the match while it is saved by itself.
screen { modal = true }
