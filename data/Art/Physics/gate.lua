local function post(x) return { box = { 0.22, 2.1, 0.22 }, at = { x, 0.45, 0 } } end

return {
    bodies = {
        posts = { bone = "posts", shapes = { post(-1.64), post(1.64) } },
        leaf = { bone = "leaf", mass = 40, spinDrag = 0.45, drag = 0.3, maxSpin = 6, maxSpeed = 9,
                 shapes = { { box = { 2.9, 0.95, 0.1 }, at = { 0, 0.9, 0 } } } },
    },
    joints = { hinge = { "posts", "leaf", kind = "hinge", at = { -1.5, 0.8, 0 }, axis = { 0, 1, 0 }, limits = { -115, 115 } } },
    rigs = { hung = { fixed = { "posts" }, dynamic = { "leaf" }, joints = { "hinge" } } },
    default = "hung",
}
