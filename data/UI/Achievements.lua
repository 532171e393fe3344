-- Medals and rewards: the list with its filters, and all about the chosen one.

local function filter(_, slot)
    return row { check("filterButton0" .. slot, { w = "28px" }), text("filterText0" .. slot, { font = "UISmall", inset = 0 }) }
end

local function square(name)
    return art(name, { 0, 0, 1, 1 }, { style = "whole" })
end

screen {
    page() {
        content {
            panel({ 0, 0, 0.6, 1 }) {
                group(nil, { 0, 0, 1, 0.068 }) {
                    panel({ 0, 0, 1, 1 }, { style = "box_title" }),
                    row { radio("MedalsTab", 559089, { style = "tab", w = "130px", checked = true }),
                        radio("RewardsTab", 6480, { style = "tab", w = "130px" }),
                        text("txtGamerTag", { style = "small", align = "right" }) },
                },
                rows("MedalList", { 0.01, 0.082, 0.98, 0.648 }, { style = "bare_list" }) { item("Medal", "66px") {
                    panel({ 0, 0.03, 1, 0.94 }, { style = "stripe" }),
                    row { pad = "6px", gap = "4px",
                        group(nil, { w = "72px" }) { square("art_Medals"), square("art_vehicles") },
                        column {
                            row { text("Medal_Name", { font = "UIBold" }),
                                text("Medal_Mission", { style = "small", align = "right" }) },
                            row { h = 1.3, text("Medal_Description", { style = "small", wrap = true }),
                                check("icon_enable", 6481, { w = "110px", font = "UISmall" }) },
                        },
                    },
                } },
                filters({ "filter_panel_grp", "filter_bar_grp", "filter_grp", "FilterButton_copy" },
                    { 0, 0.73, 1, 0.27 }, "ToggleFilterButton", "revert_btn") {
                    grid { cols = 2, pad = "6px", many("", 0, 7, filter) },
                },
            },
            panel({ 0.612, 0, 0.388, 1 }) {
                panel({ 0.003, 0.002, 0.994, 0.5 }, { style = "plain", fill = { 0x00F0A83C, 0x24F0A83C } }),
                art("art_symbols", { 0.8, 0.02, 0.18, 0.13 }, { style = "whole", visible = false }),
                column { pad = "14px", gap = "3px",
                    art("artMedalImage", { style = "whole", h = "212px" }), spacer({ h = "8px" }),
                    text("lbMedalName", { font = "UIDisplay", align = "centre", h = "32px" }),
                    text("lbCampaignName", { style = "heading", align = "centre", h = "20px" }),
                    text("lbMissionName", { style = "small", align = "centre", h = "18px" }),
                    text("lbDescription", { style = "prose", align = "centre", h = "56px" }),
                    passage("txtMedalDetail", { lines = "56px" })({ align = "centre", font = "UISmall",
                        textColour = palette.faded }),
                },
            },
        },
        footer { text(nil, 6482, { style = "small", inset = 0 }) },
    },
}
