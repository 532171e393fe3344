Subtitles = {
    { LocID = "$5005", StartTime = 0.5, Length = 3, PositionX = 0, PositionY = 0 },
    { LocID = "$5006", StartTime = 3.5, Length = 3, PositionX = 0, PositionY = 0 },
    { LocID = "$5007", StartTime = 6.5, Length = 3.5, PositionX = 0, PositionY = 0 },
}
