#include "physics/world/Entity.h"

#include "kits/calc/BitArray.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "physics/world/AnimatorData.h"

namespace Phy
{
void Entity::SetTransformFromMatrix(const Math::Matrix43f& transform, float seconds)
{
    mTargetPosition = transform.row[3];
    mTargetRotation = MathPrim::QuaternionFromMatrix(transform);
    Quaternion::Normalize(mTargetRotation);
    KeyframeTo(seconds);
}

bool Entity::SetOwner(RigidBodyNode* node)
{
    mNode = node;
    return node != nullptr;
}

const char* Entity::GetName() const
{
    return mNode && mNode->name ? mNode->name : "< unknown >";
}

void Entity::SetMotionType(MotionType motion)
{
    AssertMainThread();
    mMotion = motion;
    SetDeactivationAllowed(motion != MotionType::Fixed);
}

void Entity::SetFlag(unsigned bit, bool isSet)
{
    BitRef(mFlags, bit).Set(isSet);
}

bool Entity::SameBlueprint(const Entity& a, const Entity& b)
{
    return a.mOwner && b.mOwner && a.mOwner->GetBlueprint() &&
           a.mOwner->GetBlueprint() == b.mOwner->GetBlueprint();
}

void Entity::DispatchCollision(Contact contact)
{
    const AnimatorData* other = contact.b ? contact.b->mOwner : nullptr;
    if (const AnimatorData* own = contact.a->mOwner)
    {
        own->DispatchCollision(contact, other);
    }
    else if (other)
    {
        std::swap(contact.a, contact.b);
        other->DispatchCollision(contact, nullptr);
    }
}

const char* GetBlueprintName(const Entity& entity)
{
    return entity.GetAnimatorData() ? entity.GetAnimatorData()->GetBlueprintName() : "<unknown>";
}
}
