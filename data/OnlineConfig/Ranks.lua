-- The levels that a player reaches with each of the four armies. All have the same three.
RankInfo = {}
for race = 0, 3 do
    local ranks = {}
    for level, name in ipairs { "private", "corporal", "sergeant" } do
        ranks[level] = { name = name, level = level, locstring_id = 6684 + level,
            texture = "textures\\textures_fe\\rank_" .. level }
    end
    RankInfo[race + 1] = { raceID = race, Ranks = ranks }
end
