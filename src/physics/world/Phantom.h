#pragma once

#include <memory>
#include <variant>
#include <vector>

#include "kits/calc/Types.h"

namespace Phy
{
class Entity;

/// A dynamic body in a phantom, by its point nearest to the phantom's centre.
struct PhantomContact
{
    Math::Vector3f position, offset; // in the world; from the centre
    float distance;
    Math::Vector3f direction; // of unit length
    Entity* entity;
};

/// A volume that collides with nothing, and finds the bodies in it while a world has it.
class Phantom
{
public:
    /// The engine's side.
    class Imp
    {
    public:
        virtual void Query(std::vector<PhantomContact>& out) const = 0; // replaces the list
        virtual ~Imp() = default;
    };

    using Volume = std::variant<MathPrim::BoundingBox, MathPrim::Spheref>;

    explicit Phantom(const Volume& volume);
    virtual ~Phantom() = default;

    virtual bool IsReady() const { return imp != nullptr; }
    virtual bool IsImpulse() const { return false; }

    /// For impulses, before each step. False: it leaves the world after that step.
    virtual bool Apply() { return true; }

    const Volume volume;
    const Math::Vector3f centre;
    std::unique_ptr<Imp> imp; // the world sets and clears it
};

/// Pushes each body in it, once. Heavy bodies get the same impulse as light ones.
class ForceImpulseBase : public Phantom
{
public:
    using Phantom::Phantom;

    bool IsImpulse() const override { return true; }
    bool Apply() override;
    virtual Math::Vector3f ComputeImpulse(const PhantomContact& contact) const = 0;
};

/// Away from the centre. The strength changes along a line that reaches that of the rim within 15 metres.
class SphereImpulse final : public ForceImpulseBase
{
public:
    SphereImpulse(const Math::Vector3f& centre, float radius, float strengthAtCentre, float strengthAtRim);

    Math::Vector3f ComputeImpulse(const PhantomContact& contact) const override;

private:
    float mFalloffRadius, mStrengthAtRim, mStrengthAtCentre;
};

/// On each axis the impulse goes from that of one face to that of the other.
class AabbImpulse final : public ForceImpulseBase
{
public:
    AabbImpulse(const Math::Vector3f& min, const Math::Vector3f& max, const Math::Vector3f& impulseAtMin,
                const Math::Vector3f& impulseAtMax);

    Math::Vector3f ComputeImpulse(const PhantomContact& contact) const override;

private:
    Math::Vector3f mHalfExtents, mHalfDifference, mMidImpulse;
};
}
