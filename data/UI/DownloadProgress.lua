-- While a patch is downloaded and checked.
screen {
    page(7460) {
        content {
            box({ 0.22, 0.25, 0.56, 0.4 }, 6450) {
                column { pad = "16px", gap = "8px",
                    text(nil, 7461, { style = "prose", h = "42px" }),
                    progress("DownloadProgressBar", { h = "16px" }),
                    text("DownloadProgressLabel", { style = "small", align = "centre", h = "20px" }),
                    check("chkEnable_P2P", 7462, { h = "24px" }),
                },
            },
        },
        footer { button("CancelBtn", 43301, { w = "130px" }), spacer() },
    },
}
