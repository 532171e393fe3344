#pragma once

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"

namespace ra
{
class RenderModelInstance;
}

namespace Viz
{
class Object;
}

namespace GamePhy
{
class Animator;

/// What physics asks of a model in the world. The visuals, which stand above it, answer.
class PhysicsVisual
{
public:
    /// Has its place, its bounds, and the name of its blueprint.
    virtual Viz::Object& GetVizObject() = 0;
    virtual ra::RenderModelInstance& GetInstance() const = 0;

    /// -1 when the model has none of that name.
    virtual int GetMarkerIndex(const char* name) const = 0;
    /// Where the marker is in the world; for -1 the model itself.
    virtual bool GetMarkerTransform(int marker, Math::Matrix43f& out) const = 0;

    // Null, and empty, for a model without bodies.
    virtual Animator* GetPhysicsAnimator() const = 0;
    virtual const Inv::ResourceRef& GetPhysicsBlueprint() const = 0;

    /// False while the fog of war hides it.
    virtual bool IsPhysicsEnabled() const = 0;

    /// The material manager's number; -1 for none.
    virtual int GetMaterialIndex() const = 0;

    /// For a part that has broken off: material and colours of what it was part of.
    virtual void TakeMaterialOf(const PhysicsVisual& source) = 0;

    /// After its rigs have changed or actions were started on it: sees to it that it is updated.
    virtual void UpdateActionReasons() = 0;

protected:
    ~PhysicsVisual() = default;
};
}
