-- A hull that shoves things aside, and a turret that can be blown off. `ring` is where the turret stands.
function tank(ring, muzzle)
    local y, z = ring[2], ring[3]
    return {
        bodies = {
            hull = { bone = "hull", shapes = { { box = { 2.9, y - 0.1, 5 }, at = { 0, y / 2 + 0.05, 0 } } } },
            turret = {
                bone = "turret", meshes = { "turret_wreck", "turret_wreck_lod1", "turret_wreck_lod2" },
                mass = 400, centre = { 0, y + 0.4, z + 0.1 }, inertia = { 330, 420, 220 },
                friction = 0.7, restitution = 0.2, spinDrag = 0.2, maxSpeed = 13, maxSpin = 5,
                shapes = {
                    { box = { 1.7, 0.7, 2 }, at = { 0, y + 0.42, z - 0.15 } },
                    { capsule = 0.1, from = { 0, muzzle[2], 1.2 }, to = muzzle },
                },
            },
        },
        rigs = { whole = { keyframed = { "hull", "turret" } }, turret = { dynamic = { "turret" } } },
        default = "whole",
    }
end
