#pragma once

#include "kits/calc/Types.h"
#include "renderanim/light/LightManager.h"

namespace Dirt
{
/// A piece of ground as the light manager knows it. Told at the first draw, forgotten with the piece.
class LightContext
{
public:
    LightContext() = default;
    ~LightContext() { Reset(); }
    LightContext(const LightContext&) = delete;
    LightContext& operator=(const LightContext&) = delete;

    /// The lights that reach the box hold for all draws from now on.
    void Use(LightManager& lights, LightManager::RequirementsHandle requirements,
             const MathPrim::BoundingBox& box);

    /// After the piece has changed its shape.
    void Reset();

private:
    LightManager::LitObjectHandle mObject;
};
}
