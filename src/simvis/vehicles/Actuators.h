#pragma once

#include <memory>

#include "kits/calc/Types.h"

/// What pushes the hull of a vehicle. Bodies and probes must outlive what refers to them.
namespace Vehicle
{
struct RigidBody;

/// A point at which forces act.
class Anchor
{
public:
    virtual ~Anchor() = default;
    virtual void ApplyForce(const Math::Vector3f& force) = 0;
    virtual void ApplyTorque(const Math::Vector3f& torque) = 0;
    virtual Math::Vector3f GetPosition() const = 0;
    virtual const Math::Matrix3f& GetRotation() const = 0;
    virtual Math::Vector3f GetVelocity() const = 0;
    virtual Math::Vector3f GetAngularVelocity() const = 0;
};

class RigidBodyAnchor final : public Anchor
{
public:
    /// The offset turns with the body.
    RigidBodyAnchor(RigidBody& body, const Math::Vector3f& offset) : mBody(body), mOffset(offset) {}

    void ApplyForce(const Math::Vector3f& force) override;
    void ApplyTorque(const Math::Vector3f& torque) override;
    Math::Vector3f GetPosition() const override;
    const Math::Matrix3f& GetRotation() const override;
    Math::Vector3f GetVelocity() const override;
    Math::Vector3f GetAngularVelocity() const override;

private:
    RigidBody& mBody;
    Math::Vector3f mOffset;
};

/// Nothing moves it.
class WorldAnchor final : public Anchor
{
public:
    explicit WorldAnchor(const Math::Vector3f& point) : mPoint(point) {}

    void ApplyForce(const Math::Vector3f&) override {}
    void ApplyTorque(const Math::Vector3f&) override {}
    Math::Vector3f GetPosition() const override { return mPoint; }
    const Math::Matrix3f& GetRotation() const override { return Math::Identity3; }
    Math::Vector3f GetVelocity() const override { return {}; }
    Math::Vector3f GetAngularVelocity() const override { return {}; }

private:
    Math::Vector3f mPoint;
};

class RayCastBase
{
public:
    virtual ~RayCastBase() = default;

    /// How far the point lies above the ground.
    virtual float Height(const Math::Vector3f& point) const = 0;
};

/// Measures down to the terrain of the present world; without a world to height 0.
class TerrainRayCast final : public RayCastBase
{
public:
    float Height(const Math::Vector3f& point) const override;

    Math::Matrix43f frame = Math::Identity43; // carries the points into the world
};

class Actuator
{
public:
    virtual ~Actuator() = default;
    virtual void Apply() = 0;
};

/// A damped spring between the hull and the ground. It only pushes while it reaches the ground.
class Wheel final : public Actuator
{
public:
    Wheel(const RayCastBase& probe, std::shared_ptr<Anchor> anchor, float travel, float stiffness,
          float damping);

    void Apply() override;
    const Anchor& GetAnchor() const { return *mAnchor; }

    /// Of the anchor above the ground, at the last Apply.
    float GetLastHeight() const { return mLastHeight; }

private:
    const RayCastBase& mProbe;
    std::shared_ptr<Anchor> mAnchor;
    float mTravel, mStiffness, mDamping;
    float mLastHeight = 0;
};

/// Pulls two anchors together, except along the normal.
class PlaneSpring final : public Actuator
{
public:
    PlaneSpring(std::shared_ptr<Anchor> body, std::shared_ptr<Anchor> world, const Math::Vector3f& normal,
                float stiffness);

    void Apply() override;

private:
    std::shared_ptr<Anchor> mBody, mWorld;
    Math::Vector3f mNormal;
    float mStiffness;
};

/// Keeps the hull from turning away from where the vehicle heads.
class FaceForwardSpring final : public Actuator
{
public:
    FaceForwardSpring(std::shared_ptr<Anchor> anchor, float stiffness, float damping);

    void Apply() override;

private:
    std::shared_ptr<Anchor> mAnchor;
    float mStiffness, mDamping;
};

/// Tilts the hull when the vehicle speeds up, brakes or turns, and passes kicks on.
class AccelerationSimulator final : public Actuator
{
public:
    explicit AccelerationSimulator(std::shared_ptr<Anchor> anchor) : mAnchor(std::move(anchor)) {}

    void Apply() override;
    void ClearKicks();

    float gain = 0;
    float limit = 0; // of the torque that comes of the acceleration
    Math::Vector3f acceleration{};

    // Kicks: they act until ClearKicks.
    float liftA = 0, liftB = 0;
    Math::Vector3f torqueA{}, torqueB{};

private:
    std::shared_ptr<Anchor> mAnchor;
};

class PhysicsController
{
public:
    virtual ~PhysicsController() = default;
    virtual void Apply(RigidBody& body) const = 0;
};

class Gravity final : public PhysicsController
{
public:
    explicit Gravity(const Math::Vector3f& acceleration) : mAcceleration(acceleration) {}

    void Apply(RigidBody& body) const override;

private:
    Math::Vector3f mAcceleration;
};
}
