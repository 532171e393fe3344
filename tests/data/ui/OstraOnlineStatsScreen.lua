-- A page of a board, to look at the screen: panelcheck --draw OstraOnlineStatsScreen picture.jpg --fill this
widgets = { StatusViewLabel = "Places 1 to 15", StatusSortLabel = "Sorted by rating", SearchPlayerField = "GreyBadger" }
rows = {
    LeaderboardList = {}, MostWinsAllies = {}, HighestStreakAllies = {}, FilterComboBox = { "Best players" },
    MatchTypeListBox = { { itemText = "2 against 2 (team)" } },
    RaceComboBox = { { raceName = "Allied Rifle Division", raceFlag = "textures/textures_fe/flag_allies" } },
}
for place = 1, 15 do
    local icon, level = "textures/textures_fe/rank_" .. 21 - place, "Level " .. 21 - place
    rows.LeaderboardList[place] = { LeaderboardPosition = tostring(place), Name = "SwiftMiller, GreyBadger",
        RankIcon = icon, Level = level, Wins = "200", Losses = "24", Streak = "3" }
    for _, list in ipairs(place <= 5 and { "MostWinsAllies", "HighestStreakAllies" } or {}) do
        rows[list][place] = { [list .. "_LeaderboardPositio"] = tostring(place), [list .. "_RankIcon"] = icon,
            [list .. "_PlayerName"] = "SwiftMiller, GreyBad…", [list .. "_Level"] = level, [list .. "_Stat"] = "200" }
    end
end
