-- A new game: its name, and who may join it. It lies over the browser.

local function line(caption, widget)
    return row { h = "27px", gap = "8px", text(nil, caption, { w = "130px" }), widget }
end

local function network(name, caption)
    return radio(name .. "_RadioButton", caption, { group = "network" })
end

screen { modal = true, fit = "centre",
    dialog({ 0.22, 0.26, 0.56, 0.47 }, 555154) {
        column { pad = "16px", gap = "9px",
            line(6260, edit("NameField")),
            line(6244, game_types {}),
            line(6262, row { gap = "5px", network("Online", 6263), network("LAN", 6264), network("Skirmish", 6265) }),
            line(6261, edit("PasswordField", { password = true })),
            row { h = "12px", gap = "8px", spacer { w = "130px" }, text(nil, 6267, { style = "small" }) },
            spacer(),
            row { h = "32px", gap = "12px", button("BackButton", 6000), button("CreateButton", 6266, { style = "main_button" }) },
        },
    },
}
