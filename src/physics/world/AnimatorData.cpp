#include "physics/world/AnimatorData.h"

#include <algorithm>

#include "kits/fault/Assert.h"

namespace Phy
{
AnimatorData::AnimatorData(Inv::ResourceRef blueprint, Listener listener) : mListener(listener)
{
    if (!blueprint.Data<BluePrint>())
    {
        dbWarningfAux(WarningChannel, "ERROR: AnimatorData being initialized with an invalid BluePrint ref!");
    }
    SetBlueprint(std::move(blueprint));
}

AnimatorData::~AnimatorData()
{
    Assert(IsEmpty());
}

const char* AnimatorData::GetBlueprintName() const
{
    const auto* blueprint = mBlueprint.Data<BluePrint>();
    return blueprint && blueprint->GetName() ? blueprint->GetName() : "<unknown>";
}

void AnimatorData::SetBlueprint(Inv::ResourceRef blueprint)
{
    Assert(IsEmpty());
    mBlueprint = std::move(blueprint);
    mEntities = {};
    if (const auto* data = mBlueprint.Data<BluePrint>())
    {
        mEntities.LayOut(data->GetSlotLayout());
    }
}

Entity* AnimatorData::GetEntity(SlotHandle slot) const
{
    const std::unique_ptr<Entity>* entity = mEntities.Get(slot);
    return entity ? entity->get() : nullptr;
}

bool AnimatorData::AttachEntity(std::unique_ptr<Entity>& entity, const RigidBodyNode* node)
{
    if (!entity || !node || !mEntities.Insert(nullptr, node->slot))
    {
        return false;
    }
    entity->SetAnimatorData(this);
    *mEntities.Get(node->slot) = std::move(entity);
    return true;
}

std::unique_ptr<Entity> AnimatorData::DetachEntityOfNode(const RigidBodyNode* node)
{
    if (!GetEntityOfNode(node))
    {
        return nullptr;
    }
    std::unique_ptr<Entity> entity = *mEntities.Remove(node->slot);
    entity->SetAnimatorData(nullptr);
    return entity;
}

bool AnimatorData::AddConstraintInstance(std::unique_ptr<Constraint>& constraint)
{
    if (!constraint || FindConstraintInstance(constraint->node, constraint->a, constraint->b))
    {
        return false;
    }
    mConstraints.push_back(std::move(constraint));
    return true;
}

Constraint* AnimatorData::FindConstraintInstance(const ConstraintNode* node, const Entity* a,
                                                 const Entity* b) const
{
    for (const std::unique_ptr<Constraint>& held : mConstraints)
    {
        if (node && held->node->key == node->key &&
            ((held->a == a && held->b == b) || (held->a == b && held->b == a)))
        {
            return held.get();
        }
    }
    return nullptr;
}

std::unique_ptr<Constraint> AnimatorData::RemoveConstraintInstance(const ConstraintNode* node,
                                                                   const Entity* a, const Entity* b)
{
    const auto found = std::ranges::find(mConstraints, FindConstraintInstance(node, a, b),
                                         &std::unique_ptr<Constraint>::get);
    return found == mConstraints.end() ? nullptr : TakeConstraint(size_t(found - mConstraints.begin()));
}

std::unique_ptr<Constraint> AnimatorData::TakeConstraint(size_t place)
{
    std::swap(mConstraints[place], mConstraints.back());
    std::unique_ptr<Constraint> taken = std::move(mConstraints.back());
    mConstraints.pop_back();
    return taken;
}

void AnimatorData::PruneConstraints(Constraints& out)
{
    const auto holds = [this](const Entity* entity) { return entity && GetEntityOfNode(entity->GetNode()); };
    for (size_t i = 0; i < mConstraints.size();)
    {
        if (holds(mConstraints[i]->a) && holds(mConstraints[i]->b))
        {
            ++i;
        }
        else
        {
            out.push_back(TakeConstraint(i));
        }
    }
}

void AnimatorData::DetachAll(Entities& entities, Constraints& constraints)
{
    std::ranges::move(mEntities, std::back_inserter(entities));
    std::ranges::move(mConstraints, std::back_inserter(constraints));
    mEntities.Clear();
    mConstraints.clear();
}

void AnimatorData::DispatchCollision(Contact& contact, const AnimatorData* other) const
{
    if (mListener.callback && (!other || other->mListener.context))
    {
        mListener.callback(contact, mListener.context, other ? other->mListener.context : nullptr);
    }
}
}
