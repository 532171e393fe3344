-- Blocks of the screens that make and maintain an account of the online service.

-- A caption and its field. The caption has a name where the program hides it.
function entry(caption, widget, name)
    return row { h = "26px", gap = "8px", text(name, caption, { w = "128px" }), widget }
end

function secret(name)
    return edit(name, { password = true })
end

function remark(words, height)
    return text(nil, words, { style = "small", wrap = true, h = height or "40px" })
end

function back_and(name, caption)
    return footer {
        button("BackButton", 6000, { w = "130px" }), spacer(),
        button(name, caption, { w = "190px", style = "main_button" }),
    }
end

-- A page with one small box of lines in its middle. height: of the box, as a share of the page.
function question_page(title, heading, height, submit, caption)
    return function(lines) return page(title) {
        content { box({ 0.24, (0.9 - height) / 2, 0.52, height }, heading) { column({ pad = "16px", gap = "8px" })(lines) } },
        back_and(submit, caption),
    } end
end
