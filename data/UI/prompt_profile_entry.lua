-- Asks for a short text.
screen { modal = true, fit = "centre",
    dialog({ 0.32, 0.36, 0.36, 0.25 }, text("lbl_enter_profile_name")) {
        column { pad = "16px", gap = "14px",
            edit("profile_entry_box"),
            row { h = "32px", gap = "12px",
                button("btn_prompt_profile_cancel"), button("btn_prompt_profile_accept", { style = "main_button" }) },
        },
    },
}
