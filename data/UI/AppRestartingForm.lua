-- Between a match and the menus.
screen {
    backgrounds(),
    progress("barLoading", { 0.2, 0.9, 0.6, 0.028 }),
}
