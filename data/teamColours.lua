-- How players are told apart: red, green, blue from 0 to 255.

-- the local player, his allies, his enemies, all others
team_colours = {
    { colour = { 58, 98, 200 } },
    { colour = { 63, 154, 69 } },
    { colour = { 196, 58, 48 } },
    { colour = { 154, 149, 138 } },
}

-- one for each place in the list of players
player_colours = {
    { colour = { 58, 98, 200 } },
    { colour = { 196, 58, 48 } },
    { colour = { 217, 178, 51 } },
    { colour = { 63, 154, 69 } },
    { colour = { 138, 75, 176 } },
    { colour = { 221, 122, 40 } },
    { colour = { 54, 165, 168 } },
    { colour = { 214, 111, 160 } },
}
