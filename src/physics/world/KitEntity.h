#pragma once

#include "kits/core/Inv.h"
#include "kits/physics/Constraint.h"
#include "kits/physics/Phantom.h"
#include "physics/world/Entity.h"
#include "physics/world/Phantom.h"

// Entities, constraints and phantoms over kits/physics.
namespace HavokPhy
{
class ConstraintNode;

/// Deleting it does not take its body out of the world.
class Entity final : public Phy::Entity
{
public:
    /// References the body.
    Entity(hkRigidBody& body, Phy::RigidBodyNode* node, Dictionary::Key collisionTag);
    ~Entity() override;

    /// Null for a body that is no entity, or no longer.
    static Entity* Of(const hkRigidBody& body) { return static_cast<Entity*>(body.entity); }
    static hkRigidBody& GetBody(const Phy::Entity& entity)
    {
        return *static_cast<const Entity&>(entity).mBody;
    }

    float GetMass() const override;
    Math::Matrix43f GetTransform() const override;
    Math::Vector3f GetPosition() const override;
    Math::Vector3f GetLinearVelocity() const override;
    bool HasBody() const override;
    void FetchMotion(int usesBefore) const override;
    void SetPositionAndRotation(const Math::Quaternionf& rotation, const Math::Vector3f& position) override;
    void SetTransform(const Math::Matrix43f& transform) override;
    void ApplyImpulseAt(const Math::Vector3f& impulse, const Math::Vector3f& point, bool isRelative) override;
    void ApplyLinearImpulse(const Math::Vector3f& impulse) override;
    void ApplyAngularImpulse(const Math::Vector3f& impulse) override;
    void Activate() override;
    void KeyframeTo(float seconds) override;
    bool SetOwner(Phy::RigidBodyNode* node) override;
    void SetDeactivationAllowed(bool isAllowed) override;

private:
    /// Lets a keyframed body sleep as soon as it has arrived.
    class Deactivator final : public hkSpatialRigidBodyDeactivator
    {
    public:
        bool MaySleep(hkRigidBody& body, bool highFrequency) override;

        bool isAtRest = false;
    };

    bool IsAtTarget() const;
    void SetAtRest(bool isAtRest);

    const PhysKit::Ref<hkRigidBody> mBody;
    PhysKit::Ref<Deactivator> mDeactivator; // null for a body that never sleeps
};

class Constraint final : public Phy::Constraint
{
public:
    Constraint(Phy::Entity* a, Phy::Entity* b, ConstraintNode& node);

    PhysKit::Ref<hkConstraintInstance> instance; // once both bodies are in the world
    const Inv::ResourceRef data;                 // the node's
};

class PhantomImp final : public Phy::Phantom::Imp
{
public:
    explicit PhantomImp(const Phy::Phantom& phantom);

    void Query(std::vector<Phy::PhantomContact>& out) const override;

    const PhysKit::Ref<hkSimpleShapePhantom> volume;

private:
    Math::Vector3f mCentre;
};
}
