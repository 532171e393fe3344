-- The player's contacts, below the online widget and clear of the dialogs in the middle.

local head = "24px"

-- The rows of a category lie below its head, in a list that the program makes as high as both.
local function category()
    return item("Category", head) {
        group(nil, { 0, 1, 1, 1 }) {
            rows("FriendsListBox_SubItemList", { 0, 0, 1, 1 }, { style = "bare_list", part = "plain" }) {
                item("Contact", "36px") {
                    button("ItemGroup", { 0, 0, 1, 1 }, { style = "plain_button" }) {
                        row { pad = "2px", gap = "2px",
                            row { w = "74px", pad = "5px", rank_badge("imgRank") },
                            column {
                                text("txtPlayerName", { font = "UIBold", disabled = { textColour = palette.dim } }),
                                text("txtPlayerStatus", { style = "small", h = "14px" }) },
                        },
                    },
                },
            },
        },
        column {
            text("CategoryName", { h = head, style = "box_heading", fill = { 0x26C8D2D8, 0x10C8D2D8 } }) },
        column {
            row { h = head, spacer(), check("FriendsListBox_VisibilityCheckBox", { style = "fold", part = "plain", w = "30px" }) } },
    }
end

screen {
    panel("ContactManagement_grp", { 0.733, 0.112, 0.245, 0.788 }, { style = "dialog", solid = true }) {
        column { pad = "1px",
            panel { style = "box_title", h = "32px",
                row { pad = "4px", text(nil, 561501, { style = "box_heading", inset = "6px" }),
                    button("close_popup", 7716, { style = "small_button", w = "70px" }) } },
            panel { style = "accent", h = "1.5px" },
            rows("FriendsListBox", { style = "bare_list", part = "plain" }) { category() },
        },
    },
}
