#include "kits/draw/gl/StreamBuffer.h"

#include <cstring>

namespace sp
{
void StreamBuffer::TurnOver(size_t bytes)
{
    Finish();
    const bool isNew = mName.Get() == 0;
    if (isNew)
    {
        GLuint name = 0;
        glGenBuffers(1, &name);
        mName.Set(GpuName::Buffer, name);
    }
    const GLsync before = std::exchange(mLastTurn, glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
    const bool isInUse = before && glClientWaitSync(before, 0, 0) == GL_TIMEOUT_EXPIRED;
    glDeleteSync(before);
    if (isNew || isInUse || bytes > mHalfBytes)
    {
        mHalfBytes = std::max(mHalfBytes, bytes);
        glBindBuffer(GL_ARRAY_BUFFER, mName.Get());
        // new memory: draws in progress keep the old one
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(2 * mHalfBytes), nullptr, GL_STREAM_DRAW);
    }
    mEnd = mLimit == mHalfBytes ? mHalfBytes : 0;
    mLimit = mEnd + mHalfBytes;
}

size_t StreamBuffer::Begin(size_t bytes, size_t alignment)
{
    const auto align = [&] { mEnd = (mEnd + alignment - 1) / alignment * alignment; };
    align();
    if (!HasRoomFor(bytes))
    {
        TurnOver(bytes + alignment);
        align();
    }
    return mEnd;
}

void* StreamBuffer::Write(size_t bytes)
{
    const size_t place = std::exchange(mEnd, mEnd + bytes);
    if (!mMapped)
    {
        mMappedPlace = place;
        glBindBuffer(GL_ARRAY_BUFFER, mName.Get());
        mMapped = static_cast<char*>(
            glMapBufferRange(GL_ARRAY_BUFFER, GLintptr(place), GLsizeiptr(mLimit - place),
                             GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_FLUSH_EXPLICIT_BIT));
        if (!mMapped)
        {
            mNowhere.resize(mHalfBytes);
            mMapped = mNowhere.data();
        }
    }
    return mMapped + (place - mMappedPlace);
}

size_t StreamBuffer::Append(const void* data, size_t bytes, size_t alignment)
{
    const size_t place = Begin(bytes, alignment);
    std::memcpy(Write(bytes), data, bytes);
    Finish();
    return place;
}

void StreamBuffer::Finish()
{
    if (mMapped)
    {
        glBindBuffer(GL_ARRAY_BUFFER, mName.Get());
        glFlushMappedBufferRange(GL_ARRAY_BUFFER, 0, GLsizeiptr(mEnd - mMappedPlace));
        glUnmapBuffer(GL_ARRAY_BUFFER);
        mMapped = nullptr;
    }
}
}
