#pragma once

#include <epoxy/gl.h>

#include <cstddef>
#include <vector>

#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// Memory of the card for what it reads in one draw or in a few frames. It is written piece behind piece, and
/// what was written stays while the card may read it: when one half is full the other takes over, in the same
/// memory if the card is done with it.
class StreamBuffer
{
public:
    explicit StreamBuffer(size_t halfBytes) : mHalfBytes(halfBytes) {}

    GLuint GetName() const { return mName.Get(); } // 0 before the first TurnOver
    bool HasRoomFor(size_t bytes) const { return mEnd + bytes <= mLimit; }
    /// Goes on in the other half. Both grow when they are too small.
    void TurnOver(size_t bytes);

    /// Makes room for so many bytes. Gives their place, a multiple of the alignment.
    size_t Begin(size_t bytes, size_t alignment);
    /// Where the next bytes go, for which there must be room. No draw may use the buffer from here to Finish.
    void* Write(size_t bytes);
    size_t GetEnd() const { return mEnd; }
    void Finish();

    /// All of that.
    size_t Append(const void* data, size_t bytes, size_t alignment);

private:
    GpuName mName;
    size_t mHalfBytes;
    size_t mEnd = 0, mLimit = 0; // of what is written, of the half
    GLsync mLastTurn = nullptr;  // when the card gets there, it is done with the other half
    char* mMapped = nullptr;     // the rest of the half, from mMappedPlace on
    size_t mMappedPlace = 0;
    std::vector<char> mNowhere; // takes what is written while the driver gives no memory
};
}
