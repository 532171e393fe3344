-- What the widgets sound like. Names as in Data/sound; leave one out for silence.
sounds = {
    click = "ui/click",
    check = "ui/click",
    over = "ui/over",
}
