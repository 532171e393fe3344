#pragma once

#include <memory>

#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/draw/Shader.h"

namespace sp
{
class IndexSet;
class Texture;
class VertexSet;
}

/// Draws drops or splashes: rectangles that all show one white texture. Each is four vertices, which carry
/// the number of their corner; the shader looks up where that lies. Needs the device.
class RainParticles
{
public:
    static constexpr int CornerCount = 4; // left and right at the top of the texture, then at its bottom

    /// How much of the texture shows, from 0 to 1; so are u and v.
    using Opacity = float (*)(float u, float v);

    RainParticles(const char* shader, const Math::Vector2f (&offsets)[CornerCount], Opacity opacity,
                  int capacity);
    ~RainParticles();

    RunTimeStruct::Buffer& GetParameters() { return mParameters; }

    /// The first so many, at most the capacity.
    void Draw(sp::VertexSet& corners, int count);

private:
    sp::Shader mShader;
    RunTimeStruct::Buffer mParameters;
    std::unique_ptr<sp::Texture> mTexture;
    std::unique_ptr<sp::IndexSet> mIndices;
};
