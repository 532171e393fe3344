-- The terms of the online service.
include("blocks/account")

screen {
    page(7434) {
        content {
            box({ 0.16, 0.04, 0.68, 0.92 }, 6450) {
                column { pad = "12px", gap = "10px",
                    passage("AgreementText", { lines = "24px" }),
                    panel { style = "rule", h = "1px" },
                    check("chkAccept", 7435, { h = "24px" }),
                },
            },
        },
        back_and("OkButton", 7436),
    },
}
