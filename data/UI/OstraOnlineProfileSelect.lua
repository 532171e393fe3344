-- The profiles of the account, and all that can be done with it.
include("blocks/account")

local function help(name, words)
    return group(name, { 0, 0, 1, 1 }) { text({ 0, 0, 1, 1 }, { style = "small", wrap = true, text = words }) }
end

screen {
    page(7400) {
        content {
            box({ 0.14, 0.04, 0.44, 0.92 }, 7401) {
                column { pad = "10px", gap = "8px",
                    rows("ProfileListBox", { style = "bare_list" }) { item("Profile", "38px") {
                        panel({ 0, 0.04, 1, 0.92 }, { style = "stripe" }),
                        text("ArtRank", { 0.02, 0.12, 0.1, 0.76 }, { contain = true }),
                        text("txtName", { 0.13, 0, 0.65, 1 }, { font = "UIBold" }),
                        text("txtLevel", { 0.78, 0, 0.21, 1 }, { style = "small", align = "right" }),
                    } },
                    check("AlwaysUseThisProfileCheckBox", 7402, { h = "24px" }),
                    row { h = "30px", gap = "8px",
                        button("CreateNewProfileButton", 7403), button("DeleteProfileButton", 559032) },
                },
            },
            box({ 0.595, 0.04, 0.265, 0.92 }, 7404) {
                column { pad = "10px", gap = "8px",
                    group() { help("grpHelpOnline", 7405), help("grpHelpOffline", 7406) },
                    button("EditAccountDetailsButton", 7408, { h = "30px" }),
                    button("ChangePasswordButton", 7407, { h = "30px" }),
                    button("LogOutButton", 559000, { h = "30px" }),
                },
            },
        },
        back_and("SelectProfileButton", 7409),
    },
}
