#pragma once

#include <cstdint>
#include <memory>

#include "kits/draw/Texture.h"
#include "renderanim/image/Image.h"

/// Device textures from images and back. Makers answer null while there is no device; the null device is one.
/// The caller deletes what he gets.
namespace TextureBuilder
{
sp::Texture* CreateTexture(const sp::Texture::Format& format, uint32_t unused = 0);

/// Format: that of the texture, 2 or 13 to 15. With mipmaps, sides that are no powers of two are rescaled up
/// to the next one. A texture to reuse gets new contents and keeps its handle; it survives a failure.
sp::Texture* CreateFromImage(const Image& image, uint32_t format = sp::Texture::FormatColour,
                             bool unused = false, bool mipmaps = true, sp::Texture* reuse = nullptr,
                             uint32_t unused2 = 0);

/// The pixels of a level, whatever the texture's format.
std::unique_ptr<ColourImage> ReadMipLevel(sp::Texture* texture, uint32_t level);
bool ReadMipLevel(sp::Texture* texture, uint32_t level, ColourImage& out);

/// False when the image has another size than the level.
bool WriteMipLevel(const Image& image, uint32_t level, sp::Texture* texture);
}

namespace ra
{
enum LoadTextureFlags : uint32_t
{
    LoadAsStored = 0, // the size of the file, all levels that it has
    LoadForModels = 1 // with mipmaps, without the levels that the texture configuration drops
};

/// Looks for name.txq, then name.dds, then .tga, .jpg and .bmp, below the data root. Null when there is none;
/// throws std::runtime_error for a damaged file.
sp::Texture* LoadTexture(const char* name, uint32_t flags = LoadForModels, uint32_t unused = 0);

/// Whether LoadTexture would find a file.
bool TextureExists(const char* name);

/// The file will be loaded soon.
void PrefetchTexture(const char* name);

/// ".txq" keeps format and levels, image files get the top level. Throws std::runtime_error when the file
/// can't be written.
void SaveTextureToFile(sp::Texture* texture, const char* path);

/// The next chunk, which must be a TXTR folder. Null when it holds no texture that can be made.
sp::Texture* ReadTextureChunk(Chunky& chunky, void* unused = nullptr, uint32_t flags = 0);
void WriteTextureChunk(Chunky& chunky, sp::Texture* texture);

/// Traces number and size of the textures of each folder, and the sum.
void LogTextureUsage();
}
