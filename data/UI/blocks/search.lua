-- The three steps of a search for a match, as the automatch screen and the tab bar show them.

function search_lamp(step, where)
    local function lamp(state, colour)
        return art("art_" .. step .. "_" .. state, { 0, 0.2, 1, 0.6 }, { colour = colour, cut = "3px", visible = state == "off" })
    end
    return group(nil, where) { lamp("off", palette.steel), lamp("on", palette.green), lamp("active", palette.amber) }
end

-- The unlit segments show faintly.
function search_bar(step)
    local letter = ({ "A", "B", "C" })[step]
    local function segments(make) return row { gap = "2px", make(1), make(2), make(3), make(4) } end
    return group() { group("grpProgressIcons" .. letter, { 0, 0.32, 1, 0.36 }) {
        segments(function() return panel { style = "rule" } end),
        segments(function(i) return art("Progress" .. letter .. i, { colour = palette.green }) end) } }
end
