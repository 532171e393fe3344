#pragma once

#include <cstdint>

#include "kits/draw/gl/StreamBuffer.h"

namespace sp
{
/// What posed programs look up by its place: the matrices of the copies of a mesh and of their bones, and the
/// lights that shine on them. What was added stays where it is, also for later draws and frames, until the
/// buffer is full.
class MatrixBuffer
{
public:
    MatrixBuffer();

    /// The texture unit that it is bound to for ever: beyond those of other textures.
    static constexpr int Unit = 16;
    static constexpr size_t BytesPerTexel = 4 * sizeof(float);

    /// Changes when the buffer starts anew, which makes all places invalid.
    uint32_t GetGeneration() const { return mGeneration; }
    bool HasRoomFor(size_t texels) const { return mStream.HasRoomFor(texels * BytesPerTexel); }
    void StartAnew();

    /// The place of the texel that is written next.
    uint32_t GetPlace() const { return uint32_t(mStream.GetEnd() / BytesPerTexel); }
    /// Where to write the next texels, for which there must be room.
    void* Write(size_t texels) { return mStream.Write(texels * BytesPerTexel); }

    /// To be called before the card draws with what was added.
    void Send() { mStream.Finish(); }

private:
    StreamBuffer mStream;
    GpuName mTexture;
    uint32_t mGeneration = 0;
};
}
