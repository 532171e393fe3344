-- What the player sees during a match. The world lies below everything else.

screen {
    custom("game_view", { 0, 0, 1, 1 }, { solid = true }),
}
