#pragma once

#include "physics/blueprints/BluePrint.h"
#include "physics/world/Entity.h"

namespace Phy
{
/// The live bodies and joints of one object, at most one body for each node of its blueprint. The world fills
/// it by rigs, and must empty it before it goes.
class AnimatorData
{
public:
    /// Base of the object that handles contacts.
    class ColCBContextBase
    {
    public:
        virtual ~ColCBContextBase() = default;
    };

    /// `other` is null for the ground.
    using CollisionCallback = void (*)(Contact& contact, ColCBContextBase* own, ColCBContextBase* other);

    struct Listener
    {
        ColCBContextBase* context;
        CollisionCallback callback;
    };

    using EntitySlots = SlotContainer<std::unique_ptr<Entity>>::FixedVector;

    explicit AnimatorData(Inv::ResourceRef blueprint, Listener listener = {nullptr, nullptr});
    ~AnimatorData();
    AnimatorData(const AnimatorData&) = delete;
    AnimatorData& operator=(const AnimatorData&) = delete;

    const Inv::ResourceRef& GetBlueprint() const { return mBlueprint; }
    const char* GetBlueprintName() const; // for messages

    /// While it is empty.
    void SetBlueprint(Inv::ResourceRef blueprint);

    const EntitySlots& GetEntities() const { return mEntities; }
    const Constraints& GetConstraints() const { return mConstraints; }
    bool IsEmpty() const { return mEntities.size() == 0 && mConstraints.empty(); }

    // Null, and false, also for nodes and slots of other blueprints.
    Entity* GetEntity(SlotHandle slot) const;
    Entity* GetEntityOfNode(const RigidBodyNode* node) const
    {
        return node ? GetEntity(node->slot) : nullptr;
    }
    bool HasEntity(SlotHandle slot) const { return GetEntity(slot) != nullptr; }

    /// Takes the entity, unless the answer is false: the slot is taken, or is none of its own.
    bool AttachEntity(std::unique_ptr<Entity>& entity, const RigidBodyNode* node);
    std::unique_ptr<Entity> DetachEntityOfNode(const RigidBodyNode* node);

    // Two constraints are the same when their nodes have one key and they join the same entities, in either
    // order.

    /// Takes the constraint, unless it has the same already.
    bool AddConstraintInstance(std::unique_ptr<Constraint>& constraint);
    Constraint* FindConstraintInstance(const ConstraintNode* node, const Entity* a, const Entity* b) const;
    std::unique_ptr<Constraint> RemoveConstraintInstance(const ConstraintNode* node, const Entity* a,
                                                         const Entity* b);

    /// Appends the constraints that have lost an end, and lets go of them.
    void PruneConstraints(Constraints& out);

    /// Appends everything, and lets go of it. The entities still name it as their owner.
    void DetachAll(Entities& entities, Constraints& constraints);

    /// Nothing is said of contacts with an object that has no context.
    void DispatchCollision(Contact& contact, const AnimatorData* other) const;

private:
    std::unique_ptr<Constraint> TakeConstraint(size_t place);

    EntitySlots mEntities;
    Constraints mConstraints;
    Inv::ResourceRef mBlueprint;
    const Listener mListener;
};
}
