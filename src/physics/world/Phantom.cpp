#include "physics/world/Phantom.h"

#include "kits/calc/Vector.h"
#include "physics/world/Entity.h"

namespace Phy
{
namespace
{
Math::Vector3f GetCentreOf(const Phantom::Volume& volume)
{
    const auto* box = std::get_if<MathPrim::BoundingBox>(&volume);
    return box ? (box->min + box->max) * 0.5f : std::get<MathPrim::Spheref>(volume).centre;
}
}

Phantom::Phantom(const Volume& volume) : volume(volume), centre(GetCentreOf(volume)) {}

bool ForceImpulseBase::Apply()
{
    std::vector<PhantomContact> contacts;
    if (imp)
    {
        imp->Query(contacts);
    }
    for (const PhantomContact& contact : contacts)
    {
        contact.entity->ApplyImpulseAt(ComputeImpulse(contact), contact.position, false);
        // that comes after the step, and would pull it back
        contact.entity->SetFlag(Entity::WantsSync, false);
    }
    return false;
}

SphereImpulse::SphereImpulse(const Math::Vector3f& centre, float radius, float strengthAtCentre,
                             float strengthAtRim)
    : ForceImpulseBase(MathPrim::Spheref{centre, radius}),
      mFalloffRadius(MathPrim::ClampMinMax(radius, 15, 1e-6f)), mStrengthAtRim(strengthAtRim),
      mStrengthAtCentre(strengthAtCentre)
{}

Math::Vector3f SphereImpulse::ComputeImpulse(const PhantomContact& contact) const
{
    return contact.direction *
           MathPrim::Lerpf(mStrengthAtCentre, mStrengthAtRim, contact.distance / mFalloffRadius);
}

AabbImpulse::AabbImpulse(const Math::Vector3f& min, const Math::Vector3f& max,
                         const Math::Vector3f& impulseAtMin, const Math::Vector3f& impulseAtMax)
    : ForceImpulseBase(MathPrim::BoundingBox{min, max}), mHalfExtents((max - min) * 0.5f),
      mHalfDifference((impulseAtMax - impulseAtMin) * 0.5f), mMidImpulse((impulseAtMin + impulseAtMax) * 0.5f)
{}

Math::Vector3f AabbImpulse::ComputeImpulse(const PhantomContact& contact) const
{
    Math::Vector3f impulse = mMidImpulse;
    for (float Math::Vector3f::*axis : {&Math::Vector3f::x, &Math::Vector3f::y, &Math::Vector3f::z})
    {
        if (mHalfExtents.*axis != 0)
        {
            impulse.*axis += contact.offset.*axis / mHalfExtents.*axis * mHalfDifference.*axis;
        }
    }
    return impulse;
}
}
