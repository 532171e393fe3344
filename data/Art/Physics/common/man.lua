-- A soldier: a post that shoves things aside while he lives, and a doll of eleven parts when he is thrown.
-- The places are those of the bones in Recipes/common/man.lua.

local bodies = { post = { bone = "pelvis", shapes = { { capsule = 0.26, from = { 0, 0.4, 0 }, to = { 0, 1.5, 0 } } } } }
local joints, parts, links = {}, {}, {}

local function part(bone, mass, shape)
    bodies[bone] = { bone = bone, mass = mass, shapes = { shape }, friction = 0.9, restitution = 0.05,
                     inertia = mass * 0.04, -- more than thin limbs have: light ones whip about
                     drag = 0.1, spinDrag = 0.93, maxSpeed = 9, maxSpin = 12 }
    parts[#parts + 1] = bone
end

local function hang(bone, on, joint)
    joint[1], joint[2] = on, bone
    joints[bone] = joint
    links[#links + 1] = bone
end

local UP, DOWN = { 0, 1, 0 }, { 0, -1, 0 }
part("pelvis", 16, { box = { 0.36, 0.28, 0.26 }, at = { 0, 1, 0 } })
part("chest", 18, { box = { 0.4, 0.34, 0.36 }, at = { 0, 1.33, -0.06 } })
part("head", 6, { box = { 0.22, 0.24, 0.24 }, at = { 0, 1.68, 0.01 } }) -- a ball would roll on
hang("chest", "pelvis", { kind = "cone", at = { 0, 1.16, 0 }, axis = UP, centre = { 0, 1, 0.2 }, cone = 32, limits = { -35, 35 } })
hang("head", "chest", { kind = "cone", at = { 0, 1.55, 0 }, axis = UP, cone = 35, limits = { -50, 50 } })

for side, x in pairs { _r = 1, _l = -1 } do
    local shoulder, elbow, hip, knee = { 0.21 * x, 1.44, 0 }, { 0.33 * x, 1.18, -0.02 }, { 0.1 * x, 0.94, 0 }, { 0.12 * x, 0.52, 0.03 }
    part("arm" .. side, 5, { capsule = 0.065, from = shoulder, to = elbow })
    part("forearm" .. side, 5, { capsule = 0.055, from = elbow, to = { 0.44 * x, 0.88, 0.04 } })
    part("thigh" .. side, 10, { capsule = 0.095, from = hip, to = knee })
    part("shin" .. side, 8, { capsule = 0.08, from = knee, to = { 0.13 * x, 0.08, 0.03 } })
    hang("arm" .. side, "chest", { kind = "cone", at = shoulder, axis = { 0.42 * x, -0.9, 0 }, centre = { 0.8 * x, -0.4, 0.45 }, cone = 95, limits = { -70, 70 } })
    hang("forearm" .. side, "arm" .. side, { kind = "cone", at = elbow, axis = { 0.35 * x, -0.92, 0.18 }, centre = { 0.2 * x, -0.5, 0.85 }, cone = 60, limits = { -70, 70 } })
    hang("thigh" .. side, "pelvis", { kind = "cone", at = hip, axis = DOWN, centre = { 0.25 * x, -0.85, 0.45 }, cone = 52, limits = { -30, 30 } })
    hang("shin" .. side, "thigh" .. side, { kind = "hinge", at = knee, axis = { 1, 0, 0 }, limits = { -5, 125 } })
end

MAN = {
    bodies = bodies,
    joints = joints,
    rigs = {
        standing = { keyframed = { "post" } },
        -- Bodies that a rig brings in as dynamic start with the speed of the animation, unless a blast meets them.
        -- Those that were keyframed before go on at the speed they had.
        posed = { keyframed = parts, tag = "doll" },
        doll = { dynamic = parts, tag = "doll", joints = links },
    },
    default = "standing",
}
