#pragma once

#include "renderanim/model/DCAContext.h"

namespace Phy
{
class World;
}

namespace GamePhy
{
class Animator;
class PhysicsVisual;

/// How the actions of a model reach its bodies.
class DcaContext : public ra::DCAContext
{
public:
    explicit DcaContext(PhysicsVisual* visual) : visual(visual) {}

    /// Of the physics blueprint, for messages.
    const char* GetBlueprintName() const;
    bool IsWorldStepping() const;

    PhysicsVisual* const visual;

    // The visual sets both when it gets bodies.
    Animator* animator = nullptr;
    Phy::World* world = nullptr;
};
}
