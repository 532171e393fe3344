#pragma once

namespace UI
{
/// Runs in each screen file's state before the file: the words that screens are written with.
///
/// All constructors build plain tables: kind, name, rect, the named fields, and the children as a list.
/// ScreenFile.cpp turns the table that screen{} leaves in _screen into widgets.
inline constexpr char ScreenPrelude[] = R"lua(
local included, constructors = {}, {}
_styles = {}

function include(name, optional)
    if included[name] then return end
    included[name] = true
    local text = _read(name)
    if not text then
        if optional then return end
        error("there is no file " .. name .. ".lua to include", 2)
    end
    local run, problem = loadstring(text, "@" .. name .. ".lua")
    if not run then error(problem, 0) end
    run()
end

-- A look. It goes on from the style of the same name, or from the one that "from" names.
function style(name, fields)
    local new = {}
    for key, value in pairs(_styles[fields.from or name] or {}) do new[key] = value end
    for key, value in pairs(fields) do new[key] = value end
    new.from = nil
    _styles[name] = new
end

local function add(to, child)
    if type(child) ~= "table" or not child.kind then
        error("a child of " .. (to.name or to.kind) .. " is no widget", 0)
    end
    if child.kind == "many" then
        for _, each in ipairs(child) do add(to, each) end
    else
        to[#to + 1] = child
    end
end

-- Four numbers are the rectangle, named values are fields, tables are children.
local function take(to, fields)
    if type(fields[1]) == "number" then
        to.rect = { fields[1], fields[2], fields[3], fields[4] }
    else
        for _, child in ipairs(fields) do add(to, child) end
    end
    for key, value in pairs(fields) do
        if type(key) == "string" then to[key] = value end
    end
end

local callable = { __call = function(widget, more) take(widget, more) return widget end }

-- The first text is the name; a further text or number is the field that "second" names.
local function constructor(kind, second)
    local function make(...)
        local widget = setmetatable({ kind = kind }, callable)
        for i = 1, select("#", ...) do
            local value = select(i, ...)
            if type(value) == "table" then
                take(widget, value)
            elseif i == 1 and type(value) == "string" then
                widget.name = value
            elseif value ~= nil then
                widget[second] = value
            end
        end
        return widget
    end
    constructors[make] = true
    return make
end

for _, kind in ipairs { "panel", "art", "custom", "movie", "row", "column", "grid" } do
    _G[kind] = constructor(kind, "texture")
end
for _, kind in ipairs { "text", "linktext", "button", "check", "radio", "edit", "list", "rows", "combo",
                        "customcombo", "progress" } do
    _G[kind] = constructor(kind, "text")
end
item = constructor("item", "h")
anim = constructor("anim", "time")

function screen(fields)
    _screen = { kind = "screen" }
    take(_screen, fields)
end

-- Several widgets from one line. A constructor gets the numbered name and the further values, in which texts are
-- numbered too and functions are asked with the number; any other function gets the name and the number.
function many(pattern, from, to, make, ...)
    if to - from > 1000 then error("more than 1000 widgets from " .. pattern, 2) end
    local all, further = { kind = "many" }, { ... }
    for i = from, to do
        local name = _numbered(pattern, i)
        if constructors[make] then
            local values = {}
            for k, value in ipairs(further) do
                if type(value) == "string" then value = _numbered(value, i)
                elseif type(value) == "function" then value = value(i) end
                values[k] = value
            end
            all[#all + 1] = make(name, unpack(values))
        else
            all[#all + 1] = make(name, i)
        end
    end
    return all
end
)lua";
}
