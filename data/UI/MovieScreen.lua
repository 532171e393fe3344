-- A film over the whole screen.
screen {
    movie("ctmMovie", { 0, 0, 1, 1 }),
    text("txtSubtitle", { 0.1, 0.86, 0.8, 0.1 }, { font = "UIHeading", align = "centre", wrap = true }),
}
