widgets = {
    tutorial_btn_01 = "The camera", tutorial_btn_02 = "Squads", tutorial_btn_03 = "Supplies",
    tutorial_btn_04 = "Fighting", tutorial_btn_05 = "Buildings", tutorial_btn_06 = "A small battle",
    tutorial_check_01 = "textures/icons/victory",
    tutorial_help = "How to choose squads, to send them somewhere, and to bring them back whole.",
}
