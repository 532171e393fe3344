#include "physics/world/KitEntity.h"

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "physics/blueprints/KitNodes.h"
#include "physics/world/CollisionGroupTable.h"

namespace HavokPhy
{
namespace
{
class ClosestPtPerCDBodyCollector final : public hkCdPointCollector
{
public:
    ClosestPtPerCDBodyCollector(const Math::Vector3f& centre, std::vector<Phy::PhantomContact>& out)
        : mCentre(centre), mOut(out)
    {}

    void AddPoint(hkRigidBody& body, const Math::Vector3f& position) override
    {
        Entity* entity = Entity::Of(body);
        const Math::Vector3f offset = position - mCentre;
        const float distance = Math::Length(offset);
        if (entity && entity->GetMotionType() == Phy::MotionType::Dynamic && distance > 0)
        {
            mOut.push_back({position, offset, distance, offset / distance, entity});
        }
    }

private:
    Math::Vector3f mCentre;
    std::vector<Phy::PhantomContact>& mOut;
};

PhysKit::Ref<PhysKit::Shape> MakeShapeOf(const Phy::Phantom::Volume& volume)
{
    using ShapeRef = PhysKit::Ref<PhysKit::Shape>;
    if (const auto* box = std::get_if<MathPrim::BoundingBox>(&volume))
    {
        const Math::Vector3f half = (box->max - box->min) * 0.5f;
        return ShapeRef::Adopt(new hkBoxShape({std::abs(half.x), std::abs(half.y), std::abs(half.z)}));
    }
    return ShapeRef::Adopt(new hkSphereShape(std::max(0.0f, std::get<MathPrim::Spheref>(volume).radius)));
}
}

bool Entity::Deactivator::MaySleep(hkRigidBody& body, bool highFrequency)
{
    return isAtRest || hkSpatialRigidBodyDeactivator::MaySleep(body, highFrequency);
}

Entity::Entity(hkRigidBody& body, Phy::RigidBodyNode* node, Dictionary::Key collisionTag)
    : Phy::Entity(node, collisionTag), mBody(&body)
{
    body.entity = this;
    body.name = node && node->name ? node->name : "<<unknown>>";
    if (const hkSpatialRigidBodyDeactivator* present = body.GetDeactivator())
    {
        mDeactivator = PhysKit::Make<Deactivator>();
        mDeactivator->radiusSqrd = present->radiusSqrd;
        body.SetDeactivator(mDeactivator.Get());
    }
}

Entity::~Entity()
{
    mBody->entity = nullptr;
}

float Entity::GetMass() const
{
    const float inverse = mBody->GetMotion().massInv;
    return inverse == 0 ? 0 : 1 / inverse;
}

Math::Matrix43f Entity::GetTransform() const
{
    const PhysKit::Motion motion = mBody->GetMotion();
    return Matrix43::FromQuaternionTranslation(motion.rotation1, motion.origin);
}

Math::Vector3f Entity::GetPosition() const
{
    return mBody->GetMotion().centerOfMass1;
}

Math::Vector3f Entity::GetLinearVelocity() const
{
    return mBody->GetMotion().linearVelocity;
}

bool Entity::HasBody() const
{
    return mBody->GetWorld() != nullptr;
}

void Entity::FetchMotion(int usesBefore) const
{
    if (usesBefore == 2)
    {
        Prefetch(mBody.Get(), sizeof *mBody);
    }
    else
    {
        mBody->FetchMotion();
    }
}

void Entity::SetPositionAndRotation(const Math::Quaternionf& rotation, const Math::Vector3f& position)
{
    mBody->SetPose({rotation, position});
}

void Entity::SetTransform(const Math::Matrix43f& transform)
{
    mBody->SetPose({MathPrim::QuaternionFromMatrix(transform), transform.row[3]});
}

void Entity::ApplyImpulseAt(const Math::Vector3f& impulse, const Math::Vector3f& point, bool isRelative)
{
    mBody->Activate();
    mBody->ApplyImpulseAt(impulse, isRelative ? mBody->GetMotion().origin + point : point);
}

void Entity::ApplyLinearImpulse(const Math::Vector3f& impulse)
{
    mBody->Activate();
    mBody->ApplyLinearImpulse(impulse);
}

void Entity::ApplyAngularImpulse(const Math::Vector3f& impulse)
{
    mBody->Activate();
    mBody->ApplyAngularImpulse(impulse);
}

void Entity::Activate()
{
    mBody->Activate();
    mBody->SetLinearVelocity({0, 0, 0});
    mBody->SetAngularVelocity({0, 0, 0});
}

bool Entity::IsAtTarget() const
{
    constexpr float nearSquared = 0.001f;
    const PhysKit::Motion motion = mBody->GetMotion();

    // The squared distance of two unit quaternions, with whichever sign is nearer: both mean the same
    // rotation.
    return Math::LengthSquared(mTargetPosition - motion.origin) < nearSquared &&
           2 - 2 * std::abs(Math::Dot(mTargetRotation, motion.rotation1)) < nearSquared;
}

void Entity::KeyframeTo(float seconds)
{
    if (seconds < 1e-6f)
    {
        return;
    }
    if (GetMotionType() != Phy::MotionType::Keyframed || !IsAtTarget())
    {
        SetAtRest(false);
        mBody->DriveTo({mTargetRotation, mTargetPosition}, seconds);
    }
    else if (mBody->IsActive())
    {
        Activate();
        SetAtRest(true);
    }
}

bool Entity::SetOwner(Phy::RigidBodyNode* node)
{
    if (node && node->name)
    {
        mBody->name = node->name;
    }
    return Phy::Entity::SetOwner(node);
}

void Entity::SetDeactivationAllowed(bool isAllowed)
{
    if (isAllowed)
    {
        SetAtRest(false);
    }
}

void Entity::SetAtRest(bool isAtRest)
{
    if (mDeactivator)
    {
        mDeactivator->isAtRest = isAtRest;
    }
}

Constraint::Constraint(Phy::Entity* a, Phy::Entity* b, ConstraintNode& node)
    : Phy::Constraint(a, b, &node), data(node.data)
{}

PhantomImp::PhantomImp(const Phy::Phantom& phantom)
    : volume(PhysKit::Make<hkSimpleShapePhantom>(MakeShapeOf(phantom.volume).Get(),
                                                 PhysKit::Pose{Math::IdentityQuaternion, phantom.centre},
                                                 Phy::FixedGroup)),
      mCentre(phantom.centre)
{}

void PhantomImp::Query(std::vector<Phy::PhantomContact>& out) const
{
    out.clear();
    ClosestPtPerCDBodyCollector collector(mCentre, out);
    volume->FindBodies(collector);
}
}
