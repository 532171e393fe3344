-- The levels that a player reaches with each of the four armies. All have the same twenty, as the service counts them.
local names = {
    "private", "corporal", "sergeant", "staff_sergeant",
    "master_sergeant", "sergeant_major", "warrant_officer", "chief_warrant_officer",
    "ensign", "second_lieutenant", "lieutenant", "captain",
    "major", "lieutenant_colonel", "colonel", "brigadier",
    "major_general", "lieutenant_general", "general", "field_marshal",
}
RankInfo = {}
for race = 0, 3 do
    local ranks = {}
    for level, name in ipairs(names) do
        ranks[level] = { name = name, level = level, locstring_id = 7830 + level,
            texture = "textures\\textures_fe\\rank_" .. level }
    end
    RankInfo[race + 1] = { raceID = race, Ranks = ranks }
end
