-- What is heard when a body hits another or the ground: the sounds of both. See docs/physics.md.

local THINGS = { "flesh", "metal", "stone", "wood" } -- in the order of the alphabet, as the names of pairs are
local GROUNDS = { grass = "earth", drygrass = "earth", dirt = "earth", sand = "earth", gravel = "stone", road = "stone", rock = "stone" }

local function sound(name) return { "sound_attach", patch = "impacts/" .. name } end
local function both(a, b) return a == b and { sound(a) } or { sound(a), sound(b) } end

local actions = {}
for i, thing in ipairs(THINGS) do
    for k = i, #THINGS do
        actions["collision\\ObjCol_" .. thing .. "_" .. THINGS[k]] = both(thing, THINGS[k])
    end
    for ground, heard in pairs(GROUNDS) do
        actions["collision\\TerCol_" .. thing .. "_" .. ground] = both(thing, heard)
    end
end
return actions
