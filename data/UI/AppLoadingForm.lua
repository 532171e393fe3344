-- From the start of the program to the first menu.
screen {
    backgrounds(),
    wordmark(0.1),
    progress("progress_loadProgress", { 0.2, 0.9, 0.6, 0.028 }),
}
