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

-- A slab for each panel of a blueprint's building, which goes when the panel breaks, on a floor.
function panelled(blueprint)
    include("data:attrib/ebps/halvorn/" .. blueprint)
    local faces = Bags.BuildingBag.faces
    local gable, roof = faces[1], faces[#faces]
    local bodies = { floor = { friction = 0.7, shapes = { {
        box = { 2 * gable.corner[1], 2, 2 * gable.corner[3] }, at = { 0, gable.corner[2] + gable.down[2] - 1, 0 } } } } }
    local rigs = { standing = { fixed = { "floor" } } }
    for _, face in ipairs(faces) do
        for i = 0, face.columns * face.rows - 1 do
            local points = {}
            for corner = 0, 7 do
                local u = (i % face.columns + corner % 2) / face.columns
                local v = (math.floor(i / face.columns) + math.floor(corner / 2) % 2) / face.rows
                local function along(axis) return face.corner[axis] + face.across[axis] * u + face.down[axis] * v end
                local y = math.min(along(2), roof.corner[2] + math.abs(along(1) / roof.down[1]) * roof.down[2])
                local inner = corner < 4 and 1 or 0.9
                points[#points + 1] = { along(1) * inner, y - (1 - inner) * 2, along(3) * inner }
            end
            local name = string.format("Panel_%03d", #rigs.standing.fixed)
            bodies[name] = { friction = 0.7, shapes = { { hull = points } } }
            rigs[name] = { fixed = { name } }
            table.insert(rigs.standing.fixed, name)
        end
    end
    return { bodies = bodies, rigs = rigs, default = "standing" }
end

function trunk(radius) return standing { capsule = radius, from = { 0, 0, 0 }, to = { 0, 5, 0 } } end
