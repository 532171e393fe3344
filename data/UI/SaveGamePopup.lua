-- Asks for the name of what is to be saved.
screen { modal = true, fit = "centre",
    dialog({ 0.32, 0.34, 0.36, 0.3 }, 43307) {
        column { pad = "16px", gap = "10px",
            text("lbl_enter_profile_name"),
            edit("profile_entry_box", { max = 20, h = "30px" }),
            row { h = "32px", gap = "12px",
                button("btn_prompt_profile_accept", { style = "main_button" }), button("btn_prompt_profile_cancel"),
            },
        },
    },
}
