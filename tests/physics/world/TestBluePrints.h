/*
 * Fills blueprints for tests with real engine objects: cubes, joints between them and rigs. The
 * first two helpers make an engine object, turn it into a node and add it under a name. AddRig
 * refers to bodies and joint by these names, so it comes last; a joint whose bodies are missing
 * would be left out.
 */
#pragma once

#include "kits/physics/Constraint.h"
#include "physics/blueprints/BluePrint.h"
#include "physics/blueprints/BluePrintResource.h"
#include "physics/blueprints/KitNodes.h"

/// A cube of one metre and ten kilograms.
inline void AddCube(Phy::BluePrint& blueprint, const char* name, const Math::Vector3f& centre,
                    Phy::GenericRBodyInfo info = {})
{
    const auto shape = PhysKit::Make<PhysKit::CompoundShape>();
    // Half extents of 0.5 give the metre. The centre goes into the child's pose, while the body
    // itself stays at the origin.
    shape->AddChild(PhysKit::Make<hkBoxShape>(Math::Vector3f{0.5f, 0.5f, 0.5f}).Get(),
                    {{0, 0, 0, 1}, centre});
    const auto body =
        PhysKit::Make<hkRigidBody>(PhysKit::BodySetup{.shape = shape.Get(), .pose = {}, .mass = 10});
    blueprint.AddRigidBody(name, HavokPhy::RigidBodyNode::Create(std::move(info), *body));
}

inline void AddJoint(Phy::BluePrint& blueprint, const char* name, const Math::Vector3f& at,
                     int type = PhysKit::CONSTRAINT_TYPE_BALLANDSOCKET)
{
    // One frame serves both bodies, since AddCube leaves their origins in the same place.
    const PhysKit::Pose frame{{0, 0, 0, 1}, at};
    const auto joint = PhysKit::Make<hkConstraint>(
        PhysKit::ConstraintSetup{.type = type, .frameA = frame, .frameB = frame, .breakForce = 1e6f});
    blueprint.AddConstraint(name, HavokPhy::ConstraintNode::Create(*joint));
}

/// The first rig becomes the default. A joint, if named, joins the first two bodies.
inline Dictionary::Key AddRig(Phy::BluePrint& blueprint, const char* name,
                              std::vector<std::pair<const char*, Phy::MotionType>> bodies,
                              const char* joint = nullptr, const char* tag = "")
{
    Phy::Rig rig(Phy::GetBlueprintDictionary(), Phy::GetBlueprintDictionary());
    for (const auto& [body, motion] : bodies)
    {
        rig.AddSelectedBody(body, motion, tag);
    }
    if (joint)
    {
        // A named joint needs at least two bodies in the list.
        rig.AddConstraintInfo(bodies[0].first, bodies[1].first, joint);
    }
    blueprint.AddRig(name, rig);
    // Without a name, FindRigKey asks for the default rig, which is unset until the first one.
    if (!blueprint.FindRigKey())
    {
        blueprint.SetDefaultRig(name);
    }
    return blueprint.FindRigKey(name);
}
