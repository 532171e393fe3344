-- Behind the question whether the new display settings are any good; the bar shows the time that is left.
screen {
    backgrounds(),
    progress("barTimeout", { 0.35, 0.7, 0.3, 0.02 }, { to = 15 }),
}
