-- A menu at the pointer. The program places the three; the title is as wide as the narrowest menu.
screen {
    panel("Pane", { 0, 0.04, 0.16, 0.2 }, { style = "drop" }),
    list("PopupListBox", { 0, 0.04, 0.16, 0.2 }, { style = "bare_list", item_h = "24px" }),
    text("txtTitle", { 0, 0, 0.16, 0.04 }, { textColour = 0xFFFFFFFF, fill = { 0xFF9C5518, 0xFF7A4214 } }),
}
