#include "kits/draw/gl/MatrixBuffer.h"

namespace sp
{
namespace
{
constexpr size_t WantedBytes = 4 << 20; // some frames of a large battle
uint32_t lastGeneration = 0;            // of all contexts

/// A texture may reach over both halves.
size_t GetHalfBytes()
{
    GLint mostTexels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &mostTexels);
    return std::min(WantedBytes, size_t(mostTexels) / 2 * MatrixBuffer::BytesPerTexel);
}
}

MatrixBuffer::MatrixBuffer() : mStream(GetHalfBytes()) {}

void MatrixBuffer::StartAnew()
{
    mStream.TurnOver(0);
    if (mTexture.Get() == 0)
    {
        GLuint name = 0;
        glGenTextures(1, &name);
        mTexture.Set(GpuName::Texture, name);
        glActiveTexture(GL_TEXTURE0 + Unit);
        glBindTexture(GL_TEXTURE_BUFFER, name);
        glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, mStream.GetName());
    }
    mGeneration = ++lastGeneration;
}
}
