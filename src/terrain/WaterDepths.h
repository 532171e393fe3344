#pragma once

#include <memory>

#include "kits/calc/Types.h"

namespace sp
{
class Texture;
}

namespace Dirt
{
struct TerrainParts;

/// How far the ground lies below the water, as an image of the map from above: for colours and shores.
class WaterDepths
{
public:
    // What the image's black and white stand for. Below 0 the ground is dry.
    static constexpr float Highest = -1, Deepest = 4;

    WaterDepths();
    ~WaterDepths();

    /// After heights of ground or water have changed.
    void Paint(const TerrainParts& parts);

    /// Only those vertices, which may reach beyond the ground. Nothing happens before the first Paint.
    void Repaint(const TerrainParts& parts, const MathPrim::Rect2i& vertices);

    sp::Texture* GetTexture() const { return mTexture.get(); } // null without a device

    /// From x and z in the world to the image: scale, then offset.
    const Math::Vector4f& GetScaleOffset() const { return mScaleOffset; }

private:
    std::unique_ptr<sp::Texture> mTexture;
    Math::Vector4f mScaleOffset{0, 0, 0, 0};
};
}
