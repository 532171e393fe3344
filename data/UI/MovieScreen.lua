-- A film over the whole screen.
screen {
    movie("ctmMovie", { 0, 0, 1, 1 }),
    text("txtSubtitle", { 0, 0.86, 1, 0.1 }, { font = "UIHeading", inset = "80px", align = "centre", wrap = true }),
}
