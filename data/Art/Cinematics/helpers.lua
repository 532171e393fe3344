-- What the cinematics share. Places are { x, height above ground or water, z }.

local DIAGONAL = math.sqrt(0.5)

-- By the road between the two camps. along: from the ford towards the second camp; aside: to the right of it.
function road(along, aside, height)
    local across = 12 * math.sin(along * 0.05) + (aside or 0)
    return { (along + across) * DIAGONAL, height or 0, (along - across) * DIAGONAL }
end

-- Where the player's camera stands at first when it looks at a place.
function above(place)
    return { place[1] - 22.7, 38.3, place[3] - 22.7 }
end

-- A camera, with what all shots have alike. Shadows are sharp up to `shadows`.
function shot(name, shadows, fields)
    fields[1], fields.name = "Camera", name
    fields["Near Clip Plane"], fields["Far Clip Plane"] = 0.3, 1500
    fields["Far Shadow Start"], fields["Far Shadow End"] = 0, shadows
    return fields
end

-- An actor in a player's colour who goes along the road from `from` to `to`, each { seconds, along }, and is seen
-- from the first time until `last`. Its own commands, if any, lie between the two times.
function walker(name, model, player, aside, from, to, last, fields)
    local path, steps = {}, 6
    for i = 0, steps do
        local share = i / steps
        path[i + 1] = { from[1] + (to[1] - from[1]) * share, at = road(from[2] + (to[2] - from[2]) * share, aside) }
    end
    path[steps + 1].rest = true

    local speed = math.abs(to[2] - from[2]) / (to[1] - from[1])
    fields = fields or {}
    fields[1], fields.name, fields.snap, fields.path = "Actor", name, true, path
    fields.blueprint = "art\\models\\halvorn\\" .. model
    fields.Visibility = { { 0, false }, { from[1], true }, last and { last, false } }
    fields.Animation = fields.Animation or {}
    for _, command in ipairs {
        { 0, parameter = "player", value = tostring(999 + player) },
        { 0, action = "team_colour" },
        { from[1], variable = "Speed", value = speed },
        { to[1] - 0.5, variable = "Speed", value = speed },
        { to[1], variable = "Speed", value = 0 },
    } do
        table.insert(fields.Animation, command)
    end
    return fields
end

-- An effect that starts once.
function effect(name, seconds, place, scale)
    return { "Effect", fxname = name, path = { { 0, at = place } }, Trigger = { { seconds, scale = scale } } }
end

BLACK = 0x000000
