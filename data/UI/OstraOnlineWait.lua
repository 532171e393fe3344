-- While the online service is asked something.
screen { modal = true, fit = "centre",
    dialog({ 0.32, 0.38, 0.36, 0.22 }, text("TitleLabel")) {
        text("BodyLabel", { 0.05, 0.05, 0.9, 0.65 }, { wrap = true, align = "centre", valign = "centre" }),
        panel({ 0.2, 0.76, 0.6, 0.03 }, { style = "accent" }),
    },
}
