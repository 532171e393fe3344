-- The chat tab: what is said in the channel, and who is there.

local whole = { 0, 0, 1, 1 }

local function talk()
    return panel {
        column { pad = "1px",
            panel { style = "box_title", h = "34px",
                row { pad = "5px", gap = "6px",
                    text(nil, 7702, { style = "box_heading", w = "92px", inset = "5px" }),
                    combo("cboChannelList", { w = "260px", drop = 10 }), spacer() } },
            column { pad = "6px", gap = "6px",
                chat_history(),
                row { h = "27px", gap = "5px",
                    edit("txtChatEntry", { max = 200 }), button("btnSend", 6001, { w = "90px", style = "main_button" }) },
            },
        },
    }
end

local function members()
    local rank = "78px"
    -- The arrow of the sorted column stands in the inset.
    local function head(name, caption, width)
        return button("cmdSort" .. name .. "_Channel", caption, { style = "sort_button", inset = "14px", w = width })
    end
    return group("PlayerListGroup", whole) {
        column {
            panel { style = "stripe", h = "22px",
                row { head("Rank", 7705, rank), head("Name", 7706) },
                row { art("OrderWidget_Channel", { w = "13px", visible = false }) },
            },
            rows("clbPlayerList", { style = "bare_list", part = "plain" }) {
                item("ChatPlayerItem", "26px") {
                    button("grpPlayerEntry_Channel", whole, { style = "plain_button" }) {
                        row {
                            row { w = rank, pad = "2px", spacer { w = "10px" }, rank_badge("imgRank_Channel") },
                            text("txtPlayerListName_Channel", { font = "UIBold", inset = "14px" }),
                            icon("imgRelationshipStatus_Channel", nil, { visible = false }),
                            spacer { w = "4px" },
                        },
                        text("txtPlayerListStatus_Channel", whole, { visible = false }),
                    },
                },
            },
        },
    }
end

local function contacts()
    local function choice(name, caption)
        return radio(name, caption, { group = "contacts", font = "UISmall", cut = "4px" })
    end
    local function sheet(name, explanation, action, caption)
        return group(name, whole) {
            column { gap = "10px",
                text(nil, explanation, { h = "90px", style = "prose", valign = "top" }),
                button(action, caption, { h = "28px" }), spacer() } }
    end
    return group("ContactManagementGroup", whole) {
        column { pad = "8px", gap = "10px",
            row { h = "24px", gap = "4px",
                choice("IgnoreListButton", 561803), choice("FriendListButton", 561501),
                choice("PendingFriendsListButton", 7707) },
            group() {
                sheet("IgnoreGroup", 7708, "IgnorePlayer", 7709), sheet("FriendsGroup", 7710, "AddFriend", 7711),
                sheet("PendingGroup", 7712, "DeclineAllPending", 7713),
            },
        },
    }
end

screen {
    page() {
        content {
            row { gap = "8px",
                talk(),
                panel { w = "290px",
                    column { pad = "1px",
                        panel { style = "box_title", h = "34px",
                            row { pad = "5px", gap = "4px",
                                radio("InChannelButton", 7703, { group = "side" }),
                                radio("ContactsButton", 7704, { group = "side" }) } },
                        group() { members(), contacts() },
                    },
                },
            },
        },
        footer {
            check("chkToggleProfanity", 7714, { w = "230px" }), check("chkShowJoinQuits", 7715, { w = "300px" }), spacer(),
        },
    },
}
