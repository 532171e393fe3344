#pragma once

#include <memory>

#include "kits/calc/Types.h"

class RainParticles;

namespace sp
{
class VertexSet;
}

/// Falling rain around the eye.
class RainRenderer
{
public:
    RainRenderer();
    ~RainRenderer();

    /// Wind in units a second.
    void Update(float seconds, const Math::Vector3f& wind);

    /// With the matrices of the view in place. density: 0 to 1.
    void Draw(float density);

private:
    void MakeDrops();

    // Made when it first rains.
    std::unique_ptr<RainParticles> mParticles;
    std::unique_ptr<sp::VertexSet> mDrops;

    Math::Vector3f mVelocity{0, -1, 0}, mFallen{0, 0, 0}; // how far, within the space that the drops fill
};
