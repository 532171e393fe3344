#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "physics/blueprints/Nodes.h"
#include "physics/blueprints/Rig.h"

namespace Phy
{
class AnimatorData;
class Entity;

/// Two bodies have begun to touch.
struct Contact
{
    Entity* a;
    Entity* b; // null for a body that is no entity
    Math::Vector3f position;
    float time;  // on the world's clock
    float speed; // at which they met, never below 0
};

/// One rigid body in a world. Its frame is that of its model at rest. Main thread, outside the step.
class Entity
{
public:
    /// Numbers of bits.
    enum Flag : unsigned
    {
        WantsSync = 0,     // it is to be driven to the animated pose, once
        PassesThrough = 1, // other entities don't touch it
        TouchesAlways = 2  // whatever the rules between entities say
    };

    Entity(RigidBodyNode* node, Dictionary::Key collisionTag) : collisionTag(collisionTag), mNode(node) {}
    virtual ~Entity() = default;
    Entity(const Entity&) = delete;
    Entity& operator=(const Entity&) = delete;

    virtual float GetMass() const = 0;                // 0 unless it is dynamic
    virtual Math::Matrix43f GetTransform() const = 0; // of its origin
    virtual Math::Vector3f GetPosition() const = 0;   // of its centre of mass
    virtual Math::Vector3f GetLinearVelocity() const = 0;

    /// False before the world's next flush, and once it has left the world's box.
    virtual bool HasBody() const = 0;

    /// Asks for the memory that the others read and write, with 2, then 1: for what lies behind the last.
    virtual void FetchMotion(int usesBefore) const = 0;

    virtual void SetPositionAndRotation(const Math::Quaternionf& rotation,
                                        const Math::Vector3f& position) = 0;
    virtual void SetTransform(const Math::Matrix43f& transform) = 0;

    /// isRelative: the point is an offset from its origin, along the axes of the world.
    virtual void ApplyImpulseAt(const Math::Vector3f& impulse, const Math::Vector3f& point,
                                bool isRelative) = 0;
    virtual void ApplyLinearImpulse(const Math::Vector3f& impulse) = 0;
    virtual void ApplyAngularImpulse(const Math::Vector3f& impulse) = 0;

    /// Makes that its target, and calls KeyframeTo.
    virtual void SetTransformFromMatrix(const Math::Matrix43f& transform, float seconds);

    /// Wakes it and stops it.
    virtual void Activate() = 0;

    /// Gives it the velocities that bring it to its target in that time.
    virtual void KeyframeTo(float seconds) = 0;

    /// Answers whether there is a node.
    virtual bool SetOwner(RigidBodyNode* node);

    /// True: it no longer counts as having arrived. False does nothing.
    virtual void SetDeactivationAllowed(bool isAllowed) = 0;

    const char* GetName() const;
    RigidBodyNode* GetNode() const { return mNode; } // null for the ground
    MotionType GetMotionType() const { return mMotion; }

    /// Only notes it; World::SetEntityMotion changes the body.
    void SetMotionType(MotionType motion);

    bool HasFlag(unsigned bit) const { return mFlags >> bit % 32 & 1; }
    void SetFlag(unsigned bit, bool isSet);

    AnimatorData* GetAnimatorData() const { return mOwner; }
    void SetAnimatorData(AnimatorData* owner) { mOwner = owner; }

    static bool SameBlueprint(const Entity& a, const Entity& b);

    /// Tells the owner of the first entity, or, if that has none, of the second, which then comes first.
    static void DispatchCollision(Contact contact);

    Dictionary::Key collisionTag; // see Rig

protected:
    Math::Quaternionf mTargetRotation = Math::IdentityQuaternion;
    Math::Vector3f mTargetPosition{0, 0, 0};

private:
    MotionType mMotion = MotionType::Dynamic;
    AnimatorData* mOwner = nullptr;
    RigidBodyNode* mNode;
    uint32_t mFlags = 0;
};

/// For messages.
const char* GetBlueprintName(const Entity& entity);

/// A joint between two entities.
class Constraint
{
public:
    Constraint(Entity* a, Entity* b, ConstraintNode* node) : a(a), b(b), node(node) {}
    virtual ~Constraint() = default;

    Entity *a, *b;
    ConstraintNode* node;
};

// Their world deletes them: an owner of such a list must hand them back to it.
using Entities = std::vector<std::unique_ptr<Entity>>;
using Constraints = std::vector<std::unique_ptr<Constraint>>;
}
