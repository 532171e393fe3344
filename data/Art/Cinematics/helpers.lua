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

BLACK = 0x000000
