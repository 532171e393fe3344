widgets = {
    art_picture = "Data:Scenarios/MP/2p_demo.tga", text_missionTitle = "", txtMapName = "Demo Ford",
    txtTips = "Infantry in cover holds a supply point against twice its number.",
    text_message = "Preparing the battlefield", progress_loadprogress = 62,
}
hidden = { "btnStart", "waitingForPlayers" }
