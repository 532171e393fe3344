-- One body that lies loose, and the whole model with it.
function loose(body)
    body.maxSpeed, body.maxSpin = body.maxSpeed or 13, body.maxSpin or 10
    return { bodies = { all = body }, rigs = { loose = { dynamic = { "all" } } }, default = "loose" }
end

-- What stands where it was put, for others to bounce off.
function standing(...)
    return { bodies = { all = { shapes = { ... }, friction = 0.7 } }, rigs = { standing = { fixed = { "all" } } }, default = "standing" }
end

-- Walls and a roof whose ridge runs along z.
function house(width, length, eaves, ridge)
    local points = {}
    for _, z in ipairs { -length / 2, length / 2 } do
        for _, p in ipairs { { -1, -2 }, { 1, -2 }, { -1, eaves }, { 1, eaves }, { 0, ridge } } do
            points[#points + 1] = { p[1] * width / 2, p[2], z }
        end
    end
    return standing { hull = points }
end

function trunk(radius) return standing { capsule = radius, from = { 0, 0, 0 }, to = { 0, 5, 0 } } end
