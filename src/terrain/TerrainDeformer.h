#pragma once

#include <functional>

#include "kits/world/SimTerrain.h"

namespace Dirt
{
struct TerrainParts;

/// Lets what lies on the ground follow when that changes its shape. Decals need no word: they are drawn on
/// whatever meshes the ground has.
class TerrainDeformer final : public SimTerrainDeformationInterface::DeformationObserver
{
public:
    /// onNearWater: called with the vertices at which the depth of water may have changed.
    TerrainDeformer(TerrainParts& parts, std::function<void(const MathPrim::Rect2i&)> onNearWater)
        : mParts(parts), mOnNearWater(std::move(onNearWater))
    {}

    void OnDeform(const Math::Vector2f&, const Math::Vector2f&, float, const float bounds[4]) override
    {
        Follow(bounds);
    }
    void OnUndo(const float rect[4]) override { Follow(rect); }

private:
    void Follow(const float rect[4]);
    bool IsNearWater(const MathPrim::Rect2i& vertices) const;

    TerrainParts& mParts;
    std::function<void(const MathPrim::Rect2i&)> mOnNearWater;
};
}
