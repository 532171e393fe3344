-- A game that is about to begin, to look at the screen: panelcheck --draw OnlineGameSetup picture.jpg --fill this
widgets = {
    txtGameName = "Evening at the ford", txtIP = "192.168.0.12:6112", txtChatEntry = "Ready when you are",
    lbAllies = "Allies", lbAllies_2 = "Axis",
    artMapImage = "data:Scenarios/MP/2p_demo.tga", txtMapName = "Halvorn Ford", txtMapSize = "256 x 256",
    txtGameTypeName = "Skirmish", txtMapMaxPlayers = "2 to 8 players",
    txtGameInfo = "Two headquarters, five supply points, and a river that can be crossed in one place. Whoever holds the ford decides where the fighting happens; whoever holds the hills sees it coming.",
    lblWinCondition = "Ends by", lblOption0 = "Victory points", lblOption1 = "Supplies at the start",
    lblOption2 = "Starting places", lblOptionWeather = "Weather",
}
local function player(s, number, name, rank, level, ping, flag, ready)
    return { ["txtPlayerNumber" .. s] = number, ["txtName" .. s] = name, ["ArtRank" .. s] = rank,
        ["txtLevel" .. s] = level, ["txtPing" .. s] = ping, ["btnReady" .. s] = ready,
        ["Flag" .. s] = "textures/textures_fe/" .. flag }
end
rows = {
    PlayersList = {
        player("", "1", "Anna Brandt", "Captain", "Level 9", "12 ms", "flag_allies", true),
        player("", "2", "River Fox", "Sergeant", "Level 5", "48 ms", "flag_allies", true),
        player("", "3", "Computer (hard)", "", "", "", "flag_dominion", true),
    },
    PlayersList_2 = {
        player("_2", "4", "Old Miller", "Major", "Level 12", "31 ms", "flag_axis", true),
        player("_2", "5", "tomtom", "Private", "Level 2", "64 ms", "flag_axis", false),
        player("_2", "6", "Computer (normal)", "", "", "", "flag_vanguard", true),
    },
    clbChatHistory = {
        { template = "System Message", txtMessage = "tomtom has joined the game." },
        { template = "Chat Entry", btnPlayerName = "Old Miller", txtMessage = "Same map as yesterday? I still owe you a bridge." },
        { template = "Chat Entry", btnPlayerName = "Anna Brandt", txtMessage = "The ford again, yes. Five hundred points this time." },
        { template = "Chat Entry", btnPlayerName = "tomtom", txtMessage = "first match for me, be kind :)" },
        { template = "Chat Entry", btnPlayerName = "River Fox", txtMessage = "Take the supply point behind the mill first, then dig in." },
    },
    MapList = { { itemText_map = "Halvorn Ford" } }, GameTypeList = { { itemText = "Skirmish" } },
    cboWinCondition = { "Victory points" }, cboOption0 = { "500" }, cboOption1 = { "Standard (400)" },
    cboOption2 = { "Random" }, cboOptionWeather = { "Clear evening" },
}
selected = { MapList = 1, GameTypeList = 1, cboWinCondition = 1, cboOption0 = 1, cboOption1 = 1, cboOption2 = 1,
    cboOptionWeather = 1 }
pointer = { 0.9, 0.96 }
