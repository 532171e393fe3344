#pragma once

#include <epoxy/gl.h>

#include <vector>

#include "kits/calc/Types.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// The matrices that posed vertex programs look up by their place: those of the copies of a mesh, and their
/// bones. What was added stays where it is, also for later draws and frames, until the buffer is full.
class MatrixBuffer
{
public:
    /// The texture unit that it is bound to for ever: beyond those of other textures.
    static constexpr int Unit = 16;

    /// Changes when the buffer starts anew, which makes all places invalid.
    uint32_t GetGeneration() const { return mGeneration; }
    bool HasRoomFor(size_t texels) const { return mTexels.size() + texels <= mCapacity; }
    void StartAnew();

    /// Gives the place of the first one. There must be room; a texel is four floats.
    uint32_t Add(const void* data, size_t texels);

    /// To be called before the card draws with what was added.
    void Send();

private:
    struct Texel
    {
        float values[4];
    };

    GpuName mBuffer, mTexture;
    std::vector<Texel> mTexels;
    size_t mSent = 0, mCapacity = 0;
    uint32_t mGeneration = 0;
};
}
