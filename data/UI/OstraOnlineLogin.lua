-- Signing in to the online service.

local function help(name, words, label)
    return group(name, { 0, 0, 1, 1 }) { text(label, words, { 0, 0, 1, 1 }, { style = "small", wrap = true }) }
end

screen {
    page(562060) {
        content {
            box({ 0.28, 0.1, 0.44, 0.78 }, 6450) {
                column { pad = "16px", gap = "7px",
                    text("HelpText", 6451, { style = "prose", h = "56px" }),
                    setting(6452, edit("UsernameField")), setting(6453, edit("PasswordField", { password = true })),
                    check("RememberPasswordCheckBox", 6454, { h = "24px" }),
                    check("SIgnIn AutomaticallyCheckBox", 6455, { h = "24px" }),
                    group() { help("grpHelpOnline", 6456), help("grpHelpOffline", 6457, "WhyOfflineText") },
                    row { h = "30px", gap = "8px",
                        button("CreateAccountButton", 6458), button("ResetPasswordButton", 6459) },
                },
            },
        },
        footer {
            button("QuitButton", 6037, { w = "130px" }), spacer(),
            button("LoginButton", 562060, { w = "190px", style = "main_button" }),
        },
    },
}
