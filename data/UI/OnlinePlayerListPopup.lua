-- Nothing opens this popup, and it has nothing to show.
screen {}
