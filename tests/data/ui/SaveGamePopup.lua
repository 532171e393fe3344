widgets = {
    lbl_enter_profile_name = "Name of the saved game", profile_entry_box = "Before the ford",
    btn_prompt_profile_accept = "Save", btn_prompt_profile_cancel = "Cancel",
}
