#include "simvis/vehicles/Actuators.h"

#include "kits/calc/Vector.h"
#include "kits/world/World.h"
#include "simvis/vehicles/RigidBody.h"

namespace Vehicle
{
void RigidBodyAnchor::ApplyForce(const Math::Vector3f& force)
{
    mBody.force += force;
    mBody.torque += Math::Cross(mOffset * mBody.rotation, force);
}

void RigidBodyAnchor::ApplyTorque(const Math::Vector3f& torque)
{
    mBody.torque += torque;
}

Math::Vector3f RigidBodyAnchor::GetPosition() const
{
    return mBody.position + mOffset * mBody.rotation;
}

const Math::Matrix3f& RigidBodyAnchor::GetRotation() const
{
    return mBody.rotation;
}

Math::Vector3f RigidBodyAnchor::GetVelocity() const
{
    return mBody.velocity + Math::Cross(mBody.angularVelocity, mOffset * mBody.rotation);
}

Math::Vector3f RigidBodyAnchor::GetAngularVelocity() const
{
    return mBody.angularVelocity;
}

float TerrainRayCast::Height(const Math::Vector3f& point) const
{
    const Math::Vector3f place = MathPrim::TransformPoint(point, frame);
    const CollisionSystem* collision = World::Current() ? World::Current()->GetCollisionSystem() : nullptr;
    return place.y -
           (collision ? collision->QueryTerrainHeight(place.x, place.z, CollisionSystem::Ground) : 0);
}

Wheel::Wheel(const RayCastBase& probe, std::shared_ptr<Anchor> anchor, float travel, float stiffness,
             float damping)
    : mProbe(probe), mAnchor(std::move(anchor)), mTravel(travel), mStiffness(stiffness), mDamping(damping)
{}

void Wheel::Apply()
{
    mLastHeight = mProbe.Height(mAnchor->GetPosition());
    if (mLastHeight <= mTravel)
    {
        mAnchor->ApplyForce(
            {0, mStiffness * (mTravel - mLastHeight) - mDamping * mAnchor->GetVelocity().y, 0});
    }
}

PlaneSpring::PlaneSpring(std::shared_ptr<Anchor> body, std::shared_ptr<Anchor> world,
                         const Math::Vector3f& normal, float stiffness)
    : mBody(std::move(body)), mWorld(std::move(world)), mNormal(normal), mStiffness(stiffness)
{}

void PlaneSpring::Apply()
{
    const Math::Vector3f way = mWorld->GetPosition() - mBody->GetPosition();
    const Math::Vector3f force = (way - mNormal * Math::Dot(way, mNormal)) * mStiffness;
    mBody->ApplyForce(force);
    mWorld->ApplyForce(-force);
}

FaceForwardSpring::FaceForwardSpring(std::shared_ptr<Anchor> anchor, float stiffness, float damping)
    : mAnchor(std::move(anchor)), mStiffness(stiffness), mDamping(damping)
{}

void FaceForwardSpring::Apply()
{
    // A positive torque about y turns the forward axis towards +x, so the spring pushes with the other sign.
    const float aside = mAnchor->GetRotation().row[2].x;
    mAnchor->ApplyTorque({0, -mStiffness * aside - mDamping * mAnchor->GetAngularVelocity().y, 0});
}

void AccelerationSimulator::Apply()
{
    Math::Vector3f tilt = Math::Vector3f{acceleration.z, 0, -acceleration.x} * gain;
    if (const float length = Math::Length(tilt); length > limit)
    {
        tilt *= limit / length;
    }
    mAnchor->ApplyTorque(tilt + torqueA + torqueB);
    mAnchor->ApplyForce({0, liftA + liftB, 0});
}

void AccelerationSimulator::ClearKicks()
{
    liftA = liftB = 0;
    torqueA = torqueB = {};
}

void Gravity::Apply(RigidBody& body) const
{
    body.force += mAcceleration * body.mass;
}
}
