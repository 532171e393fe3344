-- The armies of a side. The program fits it to their number and puts it at the pointer.
screen {
    panel("popup_grp", { 0, 0, 0.27, 0.2 }, { style = "drop" }) {
        text("Popup_Title", 6209, { 0, 0, 1, 0.2 }, { style = "box_heading" }),
        rows("RaceList", { 0.01, 0.2, 0.98, 0.75 }, { style = "bare_list" }) {
            item("Army", "34px") {
                row { pad = "3px", gap = "4px", art("RaceIcon", { w = "36px", contain = true }), text("RaceName") } },
        },
    },
}
