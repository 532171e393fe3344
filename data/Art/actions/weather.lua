-- Where drops fall: an action for each kind of rain and each material of the ground.
local function drop(fx)
    return { { "fx_orphan", fx = fx, orientation = "up" } }
end

local actions = { ["terrain\\weather\\hit_rain_grass"] = drop "rain_ground" }
for _, rain in ipairs { "lightrain", "mediumrain", "heavyrain" } do
    local hit = "terrain\\weather\\hit_" .. rain .. "_"
    actions[hit .. "water"] = drop "rain_water"
    for _, material in ipairs { "road", "gravel", "sand", "rock", "dirt", "drygrass", "grass" } do
        actions[hit .. material] = drop "rain_ground"
    end
end

-- The atmosphere makes the flash; these are started some seconds later, where it was.
for _, weather in ipairs { "neutral", "lightrain", "mediumrain", "heavyrain" } do
    actions["weather\\lightning_" .. weather] = { { "sound_attach", patch = "weather/thunder" } }
end
return actions
