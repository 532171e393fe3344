-- A game that is about to begin, to look at the screen: panelcheck --draw OnlineGameSetup picture.jpg --fill this
widgets = {
    txtGameName = "Evening at the ford", txtChatEntry = "Ready when you are", lbAllies = "Allies", lbAllies_2 = "Axis",
    artMapImage = "data:Scenarios/MP/4p_demo_map_slots.tga", txtMapName = "Halvorn Ford", txtMapSize = "Small",
    txtGameTypeName = "Classic", txtMapMaxPlayers = "4",
    txtOption0 = "Starting places", txtOption1 = "Supplies at the start", txtOption2 = "Victory points",
}
local function player(s, number, name, level, ping, flag, ready)
    return { ["txtPlayerNumber" .. s] = number,
        ["txtName" .. s] = name, ["txtLevel" .. s] = level, ["txtPing" .. s] = ping, ["btnReady" .. s] = ready,
        ["Flag" .. s] = "textures/textures_fe/" .. flag }
end
rows = {
    PlayersList = {
        player("", "1", "Anna Brandt", "Level 9", "12", "flag_allies", true),
        player("", "2", "River Fox", "Level 5", "48", "flag_dominion", true),
    },
    PlayersList_2 = {
        player("_2", "3", "Old Miller", "Level 12", "31", "flag_axis", true),
        player("_2", "4", "tomtom", "Level 2", "64", "flag_vanguard", false),
    },
    clbChatHistory = {
        { template = "System Message", txtMessage = "tomtom has joined the game." },
        { template = "Chat Entry", btnPlayerName = "Old Miller:", txtMessage = "Same map as yesterday?" },
        { template = "Chat Entry", btnPlayerName = "Anna Brandt:", txtMessage = "The ford again, yes." },
    },
    MapList = { { itemText_map = "Halvorn Ford" } }, GameTypeList = { { itemText = "Classic" } },
    cboWinCondition = { "Victory points" }, cboOption0 = { "Random" }, cboOption1 = { "Standard (400)" },
    cboOption2 = { "500" }, cboOptionWeather = { "Clear day" },
}
selected = { MapList = 1, GameTypeList = 1, cboWinCondition = 1, cboOption0 = 1, cboOption1 = 1, cboOption2 = 1,
    cboOptionWeather = 1 }
pointer = { 0.9, 0.96 }
