-- The strip at the top of all menus.

local function light(name, colour)
    return art(name, { 0, 0, 1, 1 }, { colour = colour, cut = "3px", contain = true, visible = false })
end

local function tool(name, caption)
    return button(name, caption, { style = "small_button", w = "78px" })
end

screen {
    group(nil, { 0.485, 0.009, 0.493, 0.035 }) {
        row { gap = "4px",
            text("lblProfileName", { font = "UISmall", align = "right" }),
            group("grpOnlineStatus", { w = "10px", h = "9px", tooltip = 6440 }) {
                light("artRed", palette.red), light("artYellow", palette.amber), light("artGreen", 0xFFA8E070),
                light("artGreen_dark", 0xFF5E8A3C) },
            spacer({ w = "4px" }),
            tool("btnMyFriendsList", 561501), tool("btnMyStats", 6441),
            group("grp_PlayButton", { w = "78px" }) { button("btnPlayNow", 6442, { 0, 0, 1, 1 }, { style = "small_button" }) },
            group(nil, { w = "78px" }) {
                button("btnSettings", 6443, { 0, 0, 1, 1 }, { style = "small_button", visible = false }),
                button("btnSignIn", 562060, { 0, 0, 1, 1 }, { style = "small_button" }) },
        },
    },
    button("MsgButton", { 0.25, 0.118, 0.5, 0.045 }, { style = "tooltip", align = "centre", visible = false }) {
        anim("pop_in", { time = 5, alpha = { 12, 0 } }), -- stays whole, and fades at its end
        anim("pop_stay", { time = 0.5, alpha = { 1, 1 } }),
    },
    anim("EventAlert", { time = 0.8, loop = true, colour = { palette.amber, 0xFFFFFFFF } }),
    anim("Play Now Highlight", { time = 2, loop = true, colour = { 0xFFFFE0B0, 0xFFFFFFFF } }),
}
