#include "kits/draw/BlockImage.h"
#include "kits/draw/gl/Renderer.h"

namespace sp
{
namespace
{
struct CardFormat
{
    GLenum internal, format, type;
};

CardFormat GetCardFormat(int format)
{
    switch (format)
    {
    case Texture::FormatRed:
        return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
    case Texture::FormatDepth:
        return {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT};
    case Texture::FormatHalf4:
        return {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT};
    default:
        return {GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV};
    }
}

GLenum GetBlockFormat(int format)
{
    if (format == Texture::FormatDxt1)
    {
        return GL_COMPRESSED_RGBA_S3TC_DXT1_EXT;
    }
    if (format == Texture::FormatDxt3)
    {
        return GL_COMPRESSED_RGBA_S3TC_DXT3_EXT;
    }
    return GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;
}

GLenum GetTextureTarget(const Texture& texture)
{
    const Texture::Format& format = texture.GetDescription();
    if (format.cube)
    {
        return GL_TEXTURE_CUBE_MAP;
    }
    if (format.volume)
    {
        return GL_TEXTURE_2D_ARRAY;
    }
    return GL_TEXTURE_2D;
}
}

GLenum Renderer::GetFace(const Texture& texture, int face)
{
    return texture.GetDescription().cube ? GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face) : GL_TEXTURE_2D;
}

void Renderer::BindForChange(GLenum target, GLuint texture)
{
    glActiveTexture(GL_TEXTURE0 + UnitForChanges);
    glBindTexture(target, texture);
    mTextures[UnitForChanges] = ~0u;
    mSamplers[UnitForChanges] = ~0u;
}

void Renderer::MakeStorage(Texture& texture)
{
    GLuint name = 0;
    glGenTextures(1, &name);
    texture.mGpu.Set(GpuName::Texture, name);
    const GLenum target = GetTextureTarget(texture);
    BindForChange(target, name);
    glTexParameteri(target, GL_TEXTURE_MAX_LEVEL, texture.mFormat.levels - 1);
    const bool blocks = texture.IsBlockFormat() && mHasBlockFormats;
    const CardFormat format = GetCardFormat(texture.mFormat.format);
    for (int face = 0; face < (texture.mFormat.cube ? 6 : 1); ++face)
    {
        for (int level = 0; level < texture.mFormat.levels; ++level)
        {
            const int width = std::max(1, texture.GetWidth() >> level),
                      height = std::max(1, texture.GetHeight() >> level);
            if (texture.mFormat.volume)
            {
                glTexImage3D(target, level, GLint(format.internal), width, height, texture.mFormat.depth, 0,
                             format.format, format.type, nullptr);
                continue;
            }
            glTexImage2D(GetFace(texture, face), level,
                         GLint(blocks ? GetBlockFormat(texture.mFormat.format) : format.internal), width,
                         height, 0, format.format, format.type, nullptr);
        }
    }
    for (Texture::Surface& surface : texture.mSurfaces)
    {
        texture.MarkDirty(surface, {0, 0, surface.width, surface.height});
    }
}

GLuint Renderer::UseTexture(Texture& texture)
{
    if (texture.mFormat.width == 0 || texture.mFormat.height == 0)
    {
        return 0;
    }
    if (texture.mGpu.Get() == 0)
    {
        MakeStorage(texture);
    }
    if (texture.mDirty)
    {
        texture.mDirty = false;
        BindForChange(GetTextureTarget(texture), texture.mGpu.Get());
        for (size_t i = 0; i < texture.mSurfaces.size(); ++i)
        {
            const int levels = texture.mFormat.levels;
            SendSurface(texture, texture.mSurfaces[i], int(i) / levels, int(i) % levels);
        }
    }
    return texture.mGpu.Get();
}

void Renderer::SendSurface(Texture& texture, Texture::Surface& surface, int layer, int level)
{
    const GLenum face = GetFace(texture, layer);
    const int left = surface.dirtyLeft, top = surface.dirtyTop;
    const int width = surface.dirtyRight - left, height = surface.dirtyBottom - top;
    surface.dirtyRight = 0;
    if (width <= 0)
    {
        return;
    }
    if (texture.IsBlockFormat())
    {
        // whole rows of blocks, which lie side by side in memory
        const uint8_t* blocks = texture.GetPixel(surface, 0, top);
        if (mHasBlockFormats)
        {
            glCompressedTexSubImage2D(face, level, 0, top, surface.width, height,
                                      GetBlockFormat(texture.mFormat.format),
                                      (height + 3) / 4 * surface.pitch, blocks);
            return;
        }
        std::vector<uint8_t> pixels(size_t(surface.width) * size_t(height) * 4);
        DecodeBlocks(texture.mFormat.format, blocks, surface.pitch, surface.width, height, pixels.data(),
                     surface.width * 4);
        glTexSubImage2D(face, level, 0, top, surface.width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                        pixels.data());
        return;
    }
    const CardFormat format = GetCardFormat(texture.mFormat.format);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, surface.width);
    const uint8_t* pixels = texture.GetPixel(surface, left, top);
    if (texture.mFormat.volume)
    {
        glTexSubImage3D(GL_TEXTURE_2D_ARRAY, level, left, top, layer, width, height, 1, format.format,
                        format.type, pixels);
    }
    else
    {
        glTexSubImage2D(face, level, left, top, width, height, format.format, format.type, pixels);
    }
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}

GLuint Renderer::GetMissingTexture(const ShaderSource::Sampler& sampler)
{
    GLuint& name = mMissingTextures[{sampler.missing, sampler.kind}];
    if (name != 0)
    {
        return name;
    }
    glGenTextures(1, &name);
    if (sampler.kind == ShaderSource::Volume)
    {
        BindForChange(GL_TEXTURE_2D_ARRAY, name);
        glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_RGBA8, 1, 1, 1, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                     &sampler.missing);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAX_LEVEL, 0);
        return name;
    }
    const bool cube = sampler.kind == ShaderSource::Cube, shadow = sampler.kind == ShaderSource::Shadow;
    BindForChange(cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, name);
    const uint32_t value = shadow ? ~0u : sampler.missing; // nothing lies in front of the farthest depth
    for (int face = 0; face < (cube ? 6 : 1); ++face)
    {
        glTexImage2D(cube ? GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face) : GL_TEXTURE_2D, 0,
                     shadow ? GL_DEPTH_COMPONENT24 : GL_RGBA8, 1, 1, 0, shadow ? GL_DEPTH_COMPONENT : GL_BGRA,
                     shadow ? GL_UNSIGNED_INT : GL_UNSIGNED_INT_8_8_8_8_REV, &value);
    }
    glTexParameteri(cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    return name;
}

GLuint Renderer::GetSampler(const ShaderSource::Sampler& sampler)
{
    const bool shadow = sampler.kind == ShaderSource::Shadow;
    GLuint& name = mSamplerObjects[int(sampler.clamp) | int(sampler.nearest) << 1 | int(shadow) << 2];
    if (name != 0)
    {
        return name;
    }
    glGenSamplers(1, &name);
    const GLint wrap = sampler.clamp || shadow ? GL_CLAMP_TO_EDGE : GL_REPEAT;
    glSamplerParameteri(name, GL_TEXTURE_WRAP_S, wrap);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_T, wrap);
    glSamplerParameteri(name, GL_TEXTURE_WRAP_R, wrap);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, sampler.nearest ? GL_NEAREST : GL_LINEAR);
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER,
                        sampler.nearest ? GL_NEAREST_MIPMAP_NEAREST : GL_LINEAR_MIPMAP_LINEAR);
    if (shadow)
    {
        glSamplerParameteri(name, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    }
    return name;
}

bool Renderer::ReadTexture(Texture& texture, int level, int face, int x, int y, int width, int height,
                           void* out, int pitch)
{
    FlushQueuedDraws();
    const GLuint name = UseTexture(texture);
    if (name == 0 || texture.mFormat.format == Texture::FormatDepth || texture.IsBlockFormat() ||
        texture.mFormat.volume)
    {
        return false;
    }
    BindForCopy(GL_READ_FRAMEBUFFER, name, GetFace(texture, face), level);
    glPixelStorei(GL_PACK_ROW_LENGTH, pitch / 4);
    glReadPixels(x, y, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, out);
    glPixelStorei(GL_PACK_ROW_LENGTH, 0);
    RestoreTarget();
    return true;
}

bool Renderer::CopyTexture(Texture& source, const Texture::Region& from, Texture& target,
                           const Texture::Region& to)
{
    const auto getBox = [](const Texture& texture, const Texture::Region& region) {
        const int width = std::max(1, texture.GetWidth() >> region.level);
        const int height = std::max(1, texture.GetHeight() >> region.level);
        return region.width == 0 && region.height == 0 ? Box{0, 0, width, height}
                                                       : Box{region.x, region.y, region.width, region.height};
    };
    const auto contains = [](const Texture& texture, const Texture::Region& region, const Box& box) {
        return region.level >= 0 && region.level < texture.GetLevelCount() && region.face >= 0 &&
               region.face < (texture.GetDescription().cube ? 6 : 1) && box.x >= 0 && box.y >= 0 &&
               box.width > 0 && box.height > 0 &&
               box.width <= std::max(1, texture.GetWidth() >> region.level) - box.x &&
               box.height <= std::max(1, texture.GetHeight() >> region.level) - box.y;
    };
    const Box read = getBox(source, from), written = getBox(target, to);
    if (!contains(source, from, read) || !contains(target, to, written) || read.width != written.width ||
        read.height != written.height)
    {
        return false;
    }
    std::vector<uint32_t> pixels(size_t(read.width) * size_t(read.height));
    if (!ReadTexture(source, from.level, from.face, read.x, read.y, read.width, read.height, pixels.data(),
                     read.width * 4))
    {
        return false;
    }
    if (!target.mFormat.renderTarget)
    {
        return target.IsColour() &&
               target.Upload({written.x, written.y, written.width, written.height, to.level, to.face, 0},
                             pixels.data(), written.width * 4);
    }
    const GLuint name = UseTexture(target);
    if (name == 0 || target.mFormat.format == Texture::FormatDepth)
    {
        return false;
    }
    BindForChange(target.mFormat.cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, name);
    glTexSubImage2D(GetFace(target, to.face), to.level, written.x, written.y, written.width, written.height,
                    GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data());
    return true;
}

bool Renderer::GenerateMips(Texture& texture)
{
    FlushQueuedDraws();
    const GLuint name = UseTexture(texture);
    if (name == 0 || texture.mFormat.format == Texture::FormatDepth)
    {
        return false;
    }
    const GLenum target = GetTextureTarget(texture);
    BindForChange(target, name);
    glGenerateMipmap(target);
    return true;
}
}
