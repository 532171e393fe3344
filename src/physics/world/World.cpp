#include "physics/world/World.h"

#include <algorithm>

#include "kits/fault/Assert.h"
#include "kits/host/Thread.h"

namespace Phy
{
namespace
{
Plat::RecursiveMutex impulseLock;
}

World::World(std::unique_ptr<GlobalDataStore> globals)
    : mGlobals(std::move(globals)),
      mMaxPhantoms(size_t(mGlobals->specs[GlobalDataStore::MidSpec].numAllowedPhantoms))
{}

World::~World() = default;

void World::Advance(float seconds)
{
    AssertMainThread();
    if (!(seconds >= 1e-6f))
    {
        return;
    }
    mIsStepping = true;
    FlushBatches();
    std::vector<Phantom*> spent;
    for (Phantom* phantom : mPhantoms)
    {
        if (phantom->IsImpulse() && !phantom->Apply())
        {
            spent.push_back(phantom);
        }
    }
    if (mTime == 0)
    {
        InitStepTime();
    }
    Step(seconds, mTime, mStepStartTime);
    for (const Phantom* phantom : spent)
    {
        if (const auto found = std::ranges::find(mPhantoms, phantom); found != mPhantoms.end())
        {
            DropPhantom(size_t(found - mPhantoms.begin()));
        }
    }
    mIsStepping = false;
}

// Phantoms --------------------------------------------------------------------------------------------------

void World::QueueImpulse(std::unique_ptr<ForceImpulseBase> impulse)
{
    const std::lock_guard lock(impulseLock);
    AddPhantom(*mImpulses.emplace_back(std::move(impulse)));
    PurgeImpulses();
}

bool World::AddPhantom(Phantom& phantom)
{
    AssertMainThread();
    if (mPhantoms.size() >= mMaxPhantoms)
    {
        return false;
    }
    CreatePhantom(phantom);
    if (phantom.IsReady())
    {
        mPhantoms.push_back(&phantom);
    }
    return phantom.IsReady();
}

void World::PurgeImpulses()
{
    std::erase_if(mImpulses, [](const std::unique_ptr<ForceImpulseBase>& impulse) { return !impulse->imp; });
}

void World::DropPhantom(size_t place)
{
    Phantom* phantom = std::exchange(mPhantoms[place], mPhantoms.back());
    mPhantoms.pop_back();
    DestroyPhantom(*phantom);
}

void World::DestroyAllPhantoms()
{
    for (Phantom* phantom : std::exchange(mPhantoms, {}))
    {
        DestroyPhantom(*phantom);
    }
}

void World::SetMaxPhantoms(size_t count)
{
    while (mPhantoms.size() > count)
    {
        DropPhantom(0);
    }
    mMaxPhantoms = count;
}

// Rigs ------------------------------------------------------------------------------------------------------

const RigNode* World::LookupBlueprintRig(const Inv::ResourceRef& resource, Dictionary::Key key)
{
    const auto* blueprint = resource.Data<BluePrint>();
    const RigNode* rig = blueprint ? blueprint->FindRig(key) : nullptr;
    if (!rig)
    {
        dbWarningfAux(WarningChannel,
                      "ERROR: Invalid Blueprint and rig key combination given! [BP: %s | Key: %s]",
                      blueprint && blueprint->GetName() ? blueprint->GetName() : "<invalid BP>",
                      key ? GetBlueprintDictionary().GetString(key) : "<invalid key>");
    }
    return rig;
}

void World::Discard(Entities& entities, Constraints& constraints)
{
    RemoveConstraints(constraints);
    DisableRigidBodies(entities);
}

void World::AddPendingBodies(std::span<const RigNode::Body> pending, const Math::Matrix43f& transform,
                             AnimatorData& object)
{
    Entities made;
    AddRigidBodies(pending, transform, true, made);
    size_t attached = 0;
    while (made.size() == pending.size() && attached < made.size() &&
           object.AttachEntity(made[attached], pending[attached].node))
    {
        ++attached;
    }
    if (attached == made.size())
    {
        return;
    }
    while (attached-- > 0)
    {
        made[attached] = object.DetachEntityOfNode(pending[attached].node);
    }
    DisableRigidBodies(made);
}

void World::AddPendingConstraints(std::span<const ConstraintRequest> pending, AnimatorData& object)
{
    Constraints made;
    AddConstraints(pending, made);
    size_t added = 0;
    while (made.size() == pending.size() && added < made.size() && object.AddConstraintInstance(made[added]))
    {
        ++added;
    }
    if (added == made.size())
    {
        return;
    }
    while (added-- > 0)
    {
        made[added] =
            object.RemoveConstraintInstance(pending[added].node, pending[added].a, pending[added].b);
    }
    RemoveConstraints(made);
}

World::Counts World::AddRig(const Inv::ResourceRef& blueprint, Dictionary::Key key,
                            const Math::Matrix43f& transform, AnimatorData& object)
{
    AssertMainThread();
    const size_t before = object.GetEntities().size();
    const RigNode* rig = LookupBlueprintRig(blueprint, key);
    if (!rig)
    {
        return {before, before};
    }
    std::vector<RigNode::Body> bodies;
    for (const RigNode::Body& body : rig->bodies)
    {
        Entity* present = object.GetEntityOfNode(body.node);
        if (present)
        {
            SetEntityMotion(*present, body.motion);
        }
        else
        {
            bodies.push_back(body);
        }
    }
    AddPendingBodies(bodies, transform, object);

    std::vector<ConstraintRequest> joints;
    for (const RigNode::Constraint& joint : rig->constraints)
    {
        Entity *a = object.GetEntityOfNode(joint.bodyA), *b = object.GetEntityOfNode(joint.bodyB);
        if (a && b && !object.FindConstraintInstance(joint.node, a, b))
        {
            joints.push_back({joint.node, a, b});
        }
    }
    AddPendingConstraints(joints, object);
    return {before, object.GetEntities().size()};
}

void World::RemoveRig(const Inv::ResourceRef& blueprint, Dictionary::Key key, AnimatorData& object)
{
    AssertMainThread();
    const RigNode* rig = LookupBlueprintRig(blueprint, key);
    if (!rig)
    {
        return;
    }
    Entities entities;
    Constraints constraints;
    for (const RigNode::Body& body : rig->bodies)
    {
        entities.push_back(object.DetachEntityOfNode(body.node));
    }
    object.PruneConstraints(constraints);
    for (const RigNode::Constraint& joint : rig->constraints)
    {
        constraints.push_back(object.RemoveConstraintInstance(joint.node, object.GetEntityOfNode(joint.bodyA),
                                                              object.GetEntityOfNode(joint.bodyB)));
    }
    Discard(entities, constraints);
}

void World::TransferRig(const Inv::ResourceRef& blueprint, Dictionary::Key key, AnimatorData& source,
                        AnimatorData& target)
{
    const RigNode* rig = LookupBlueprintRig(blueprint, key);
    if (!rig)
    {
        return;
    }
    Entities refused;
    Constraints broken;
    for (const RigNode::Body& body : rig->bodies)
    {
        if (std::unique_ptr<Entity> entity = source.DetachEntityOfNode(body.node))
        {
            entity->collisionTag = body.collisionTag;
            entity->SetDeactivationAllowed(true);
            SetEntityMotion(*entity, body.motion);
            if (!target.AttachEntity(entity, body.node))
            {
                refused.push_back(std::move(entity));
            }
        }
    }
    for (const RigNode::Constraint& joint : rig->constraints)
    {
        std::unique_ptr<Constraint> moved = source.RemoveConstraintInstance(
            joint.node, target.GetEntityOfNode(joint.bodyA), target.GetEntityOfNode(joint.bodyB));
        if (moved && !target.AddConstraintInstance(moved))
        {
            broken.push_back(std::move(moved));
        }
    }
    source.PruneConstraints(broken);
    Discard(refused, broken);
}

void World::CloneAnimatorData(const AnimatorData& source, const Math::Matrix43f& transform,
                              AnimatorData& target)
{
    std::vector<RigNode::Body> bodies;
    for (const std::unique_ptr<Entity>& entity : source.GetEntities())
    {
        bodies.push_back({entity->GetNode(), entity->collisionTag, entity->GetMotionType()});
    }
    AddPendingBodies(bodies, transform, target);

    std::vector<ConstraintRequest> joints;
    for (const std::unique_ptr<Constraint>& joint : source.GetConstraints())
    {
        Entity *a = target.GetEntityOfNode(joint->a->GetNode()),
               *b = target.GetEntityOfNode(joint->b->GetNode());
        if (a && b)
        {
            joints.push_back({joint->node, a, b});
        }
    }
    AddPendingConstraints(joints, target);
}

void World::RemoveAnimatorData(AnimatorData& object)
{
    Entities entities;
    Constraints constraints;
    object.DetachAll(entities, constraints);
    Discard(entities, constraints);
}

void World::RebindAnimatorData(AnimatorData& object, const Inv::ResourceRef& resource)
{
    const Inv::ResourceRef old = object.GetBlueprint(); // has the nodes whose names are looked for
    const auto* blueprint = resource.Data<BluePrint>();
    Entities entities;
    Constraints constraints;
    object.DetachAll(entities, constraints);
    object.SetBlueprint(resource);
    for (std::unique_ptr<Entity>& entity : entities)
    {
        entity->SetOwner(blueprint ? blueprint->FindRigidBody(entity->GetNode()->name) : nullptr);
        object.AttachEntity(entity, entity->GetNode());
    }
    for (std::unique_ptr<Constraint>& joint : constraints)
    {
        joint->node = blueprint ? blueprint->FindConstraint(joint->node->name) : nullptr;
        if (joint->node && object.GetEntityOfNode(joint->a->GetNode()) &&
            object.GetEntityOfNode(joint->b->GetNode()))
        {
            object.AddConstraintInstance(joint);
        }
    }
    Discard(entities, constraints);
}
}
