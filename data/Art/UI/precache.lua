-- Folders whose textures are packed at the start, so that the first screens don't load them one by one.
-- exclude = { {...}, {...}, {...}, {...} }: parts of file names to leave out, one list for each texture detail.
local large = { "screenshot", "bkg_" }
folders = {
    { name = "Data:Art/UI/textures" },
    { name = "Data:Art/UI/textures/icons" },
    { name = "Data:Art/UI/textures/chat_icons" },
    { name = "Data:Art/UI/textures/textures_fe", exclude = { large, large, large, large } },
}
