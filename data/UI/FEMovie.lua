-- Lies under the menus: a film, and a still picture for those who cannot play it.
screen {
    backgrounds(),
    movie("ctmMovie", { 0, 0, 1, 1 }, { fill = 0 }),
}
