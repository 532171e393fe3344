#include "kits/draw/gl/MatrixBuffer.h"

#include <cstring>

namespace sp
{
namespace
{
constexpr size_t WantedTexels = 1 << 18; // some frames of a large battle
uint32_t lastGeneration = 0;             // of all contexts
}

void MatrixBuffer::StartAnew()
{
    if (mBuffer.Get() == 0)
    {
        GLint most = 0;
        glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &most);
        mCapacity = std::min(WantedTexels, size_t(most));
        GLuint names[2];
        glGenBuffers(1, &names[0]);
        glGenTextures(1, &names[1]);
        mBuffer.Set(GpuName::Buffer, names[0]);
        mTexture.Set(GpuName::Texture, names[1]);
        glBindBuffer(GL_TEXTURE_BUFFER, names[0]);
        glActiveTexture(GL_TEXTURE0 + Unit);
        glBindTexture(GL_TEXTURE_BUFFER, names[1]);
        glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, names[0]);
        mTexels.reserve(mCapacity);
    }
    glBindBuffer(GL_TEXTURE_BUFFER, mBuffer.Get());
    // new memory: draws in progress keep the old one
    glBufferData(GL_TEXTURE_BUFFER, GLsizeiptr(mCapacity * sizeof(Texel)), nullptr, GL_STREAM_DRAW);
    mTexels.clear();
    mSent = 0;
    mGeneration = ++lastGeneration;
}

uint32_t MatrixBuffer::Add(const void* data, size_t texels)
{
    const size_t place = mTexels.size();
    mTexels.resize(place + texels);
    std::memcpy(&mTexels[place], data, texels * sizeof(Texel));
    return uint32_t(place);
}

void MatrixBuffer::Send()
{
    const size_t size = (mTexels.size() - mSent) * sizeof(Texel);
    if (size == 0)
    {
        return;
    }
    glBindBuffer(GL_TEXTURE_BUFFER, mBuffer.Get());
    // nothing in progress reads this part
    void* to = glMapBufferRange(GL_TEXTURE_BUFFER, GLintptr(mSent * sizeof(Texel)), GLsizeiptr(size),
                                GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_INVALIDATE_RANGE_BIT);
    if (to)
    {
        std::memcpy(to, &mTexels[mSent], size);
        glUnmapBuffer(GL_TEXTURE_BUFFER);
    }
    mSent = mTexels.size();
}
}
