#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/draw/Texture.h"

namespace sp
{
class SimpleShader;
}

/// The point lights as they fall on the ground, seen from above: the global shader texture
/// "g_texPointLightmap". Its top left lies at the smallest x and z of a world around the origin. Shaders find
/// a place on it with "pointLightmapSizeInv", which is 1 by the world's size.
class LightmapTexture
{
public:
    struct PointLight
    {
        Math::Vector3f position;
        float r, g, b;
        float range;
    };

    LightmapTexture();
    ~LightmapTexture();

    /// Anew for each map. False without a device.
    bool Create(float worldWidth, float worldLength);

    void Render(const std::vector<PointLight>& lights);

private:
    void MakeGlow();

    float mWidth = 0, mLength = 0;
    std::unique_ptr<sp::Texture> mTarget, mGlow;
    std::unique_ptr<sp::SimpleShader> mShader;
    std::vector<MathPrim::Vertex> mVertices;
    bool mIsDark = false; // nothing has been drawn since the target was cleared
};
