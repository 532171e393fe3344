#include "kits/draw/BlockImage.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureConfig.h"

/// Texture files. A .txq file holds one texture set whose texture is inside:
///
///   TSET folder { DATA: text (empty), u32 flags; TXTR folder named with the texture
///   { DATA: u32 format, width, height, levels; one MIPL with the bytes of each level, largest first } }
/// The DATA of a volume has version 2 and its depth behind the levels; the MIPL come slice by slice.
namespace ra
{
namespace
{
constexpr uint32_t TextureSetId = dbChannel("TSET"), TextureId = dbChannel("TXTR"),
                   DataId = dbChannel("DATA"), LevelId = dbChannel("MIPL");
constexpr uint32_t TextureSetDataVersion = 3;
constexpr uint32_t FlatDataVersion = 1, VolumeDataVersion = 2;
constexpr const char* ImageExtensions[] = {".dds", ".tga", ".jpg", ".bmp"};

using Format = sp::Texture::Format;

uint64_t GetLevelBytes(const Format& format, int level)
{
    const uint64_t width = std::max(format.width >> level, 1u), height = std::max(format.height >> level, 1u);
    return format.format == sp::Texture::FormatColour
               ? width * height * 4
               : (width + 3) / 4 * ((height + 3) / 4) * uint32_t(sp::GetBlockBytes(format.format));
}

bool IsStoredFormat(int format)
{
    return format == sp::Texture::FormatColour ||
           (format >= sp::Texture::FormatDxt1 && format <= sp::Texture::FormatDxt5);
}

/// The same texture from one of its lower levels on.
std::unique_ptr<sp::Texture> DropLevels(std::unique_ptr<sp::Texture> texture, uint32_t count)
{
    count = std::min(count, uint32_t(texture->GetLevelCount()) - 1);
    if (count == 0)
    {
        return texture;
    }
    Format format = texture->GetDescription();
    format.width = std::max(format.width >> count, 1u);
    format.height = std::max(format.height >> count, 1u);
    format.levels -= int(count);
    std::unique_ptr<sp::Texture> smaller(TextureBuilder::CreateTexture(format));
    if (!smaller)
    {
        return texture;
    }
    for (int i = 0; i < format.levels; ++i)
    {
        for (int slice = 0; slice < format.depth; ++slice)
        {
            smaller->CopyRegion(*texture, {.level = i + int(count), .slice = slice},
                                {.level = i, .slice = slice});
        }
    }
    smaller->SetName(texture->GetName());
    return smaller;
}

/// A name may come with the extension of the file that it once was made from.
std::string RemoveImageExtension(std::string path)
{
    if (fs::HasExtension(path, ".txq") ||
        std::any_of(std::begin(ImageExtensions), std::end(ImageExtensions),
                    [&](const char* e) { return fs::HasExtension(path, e); }))
    {
        fs::SetExtension(path, "");
    }
    return path;
}

std::string FindTextureFile(const char* name)
{
    const std::string stem = name && *name ? RemoveImageExtension(AddDataRoot(name)) : "";
    if (stem.empty())
    {
        return {};
    }
    std::string path = stem + ".txq";
    for (const char* extension : ImageExtensions)
    {
        if (FilePath::GetFileType(path) == FilePlain)
        {
            return path;
        }
        path = stem + extension;
    }
    return FilePath::GetFileType(path) == FilePlain ? path : "";
}

sp::Texture* ReadTextureFile(const std::string& path)
{
    Chunky chunky(FilePath::OpenStream(path, StreamRead));
    chunky.ReadFolderChunk(TextureSetId, 1);
    Chunky::ChunkHeader header;
    while (chunky.PeekNextChunk(header))
    {
        if (header.GetID() == TextureId)
        {
            return ReadTextureChunk(chunky);
        }
    }
    return nullptr;
}
}

sp::Texture* ReadTextureChunk(Chunky& chunky, void*, uint32_t)
{
    const Chunky::ChunkHeader folder = chunky.ReadFolderChunk(TextureId, 1);
    Format format{};
    format.volume = chunky.ReadDataChunk(DataId, VolumeDataVersion).GetVersion() == VolumeDataVersion;
    format.format = chunky.ReadI32();
    format.width = chunky.ReadU32();
    format.height = chunky.ReadU32();
    format.levels = chunky.ReadI32();
    format.depth = format.volume ? chunky.ReadI32() : 1;
    chunky.PopChunk();

    // the bytes must be there before the room for them is made
    Chunky::ChunkHeader first;
    std::unique_ptr<sp::Texture> texture;
    constexpr uint32_t maxSide = sp::Texture::MaxSide;
    if (IsStoredFormat(format.format) && format.width - 1 < maxSide && format.height - 1 < maxSide &&
        format.levels >= 1 && format.levels <= int(std::bit_width(std::max(format.width, format.height))) &&
        chunky.ScanNextChunk(Chunky::DataChunk, LevelId, &first) &&
        first.GetSize() == GetLevelBytes(format, 0) && format.depth >= 1 &&
        uint64_t(first.GetSize()) * uint64_t(format.depth) <= chunky.GetRemaining())
    {
        texture.reset(TextureBuilder::CreateTexture(format));
    }
    for (int surface = 0; texture && surface < format.levels * format.depth; ++surface)
    {
        const int i = surface % format.levels;
        sp::Texture::Locked locked;
        if (chunky.ReadDataChunk(LevelId, 1).GetSize() != GetLevelBytes(format, i) ||
            !texture->LockRegion({.level = i, .slice = surface / format.levels}, sp::LockWrite, locked))
        {
            throw Chunky::Exception("texture level of a wrong size", Chunky::Exception::BadData);
        }
        chunky.ReadGenericStruct(locked.data, size_t(GetLevelBytes(format, i))); // rows have no padding
        texture->Unlock();
        chunky.PopChunk();
    }
    chunky.PopChunk();
    if (texture)
    {
        texture->SetName(folder.GetName());
    }
    return texture.release();
}

void WriteTextureChunk(Chunky& chunky, sp::Texture* texture)
{
    Format format = texture->GetDescription();
    const bool asStored = IsStoredFormat(format.format) && !format.renderTarget;
    if (!asStored)
    {
        format.format = sp::Texture::FormatColour;
    }
    chunky.WriteFolderChunkName(TextureId, 1, texture->GetName());
    chunky.WriteDataChunk(DataId, format.volume ? VolumeDataVersion : FlatDataVersion);
    chunky.WriteI32(format.format);
    chunky.WriteU32(format.width);
    chunky.WriteU32(format.height);
    chunky.WriteI32(format.levels);
    if (format.volume)
    {
        chunky.WriteI32(format.depth);
    }
    chunky.PopChunk();
    for (int surface = 0; surface < format.levels * format.depth; ++surface)
    {
        const int i = surface % format.levels;
        chunky.WriteDataChunk(LevelId, 1);
        sp::Texture::Locked locked;
        ColourImage pixels;
        if (asStored &&
            texture->LockRegion({.level = i, .slice = surface / format.levels}, sp::LockRead, locked))
        {
            chunky.WriteGenericStruct(locked.data, size_t(GetLevelBytes(format, i)));
            texture->Unlock();
        }
        else if (TextureBuilder::ReadMipLevel(texture, uint32_t(i), pixels))
        {
            chunky.WriteGenericStruct(pixels.data, pixels.bytes);
        }
        else
        {
            throw Chunky::Exception("the texture can't be read back");
        }
        chunky.PopChunk();
    }
    chunky.PopChunk();
}

sp::Texture* LoadTexture(const char* name, uint32_t flags, uint32_t)
{
    const std::string path = FindTextureFile(name);
    if (path.empty() || !sp::Device::Instance())
    {
        return nullptr;
    }

    std::unique_ptr<sp::Texture> texture;
    if (fs::HasExtension(path, ".txq"))
    {
        texture.reset(ReadTextureFile(path));
    }
    else if (const std::unique_ptr<Image> image = Image::Load(path.c_str(), IT_KeepFileType))
    {
        const uint32_t format =
            image->GetType() >= IT_DXT1 ? image->GetType() + 1 : uint32_t(sp::Texture::FormatColour);
        const bool mipmaps = flags & LoadForModels || image->GetLevelCount() > 1;
        texture.reset(TextureBuilder::CreateFromImage(*image, format, false, mipmaps));
    }
    if (!texture)
    {
        throw std::runtime_error("'" + path + "' holds no texture that can be used");
    }
    texture->SetName(name);
    return flags & LoadForModels
               ? DropLevels(std::move(texture), TextureConfig::GetValue(path.c_str(), 0)).release()
               : texture.release();
}

bool TextureExists(const char* name)
{
    return !FindTextureFile(name).empty();
}

void PrefetchTexture(const char* name)
{
    if (name && *name)
    {
        LoadScheduler::AddFileToSharedBatch(RemoveImageExtension(AddDataRoot(name)) + ".txq");
    }
}

void SaveTextureToFile(sp::Texture* texture, const char* path)
{
    bool saved = false;
    if (texture && fs::HasExtension(path, ".txq"))
    {
        if (const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite))
        {
            Chunky chunky(*stream);
            chunky.WriteFolderChunkName(TextureSetId, 1, texture->GetName());
            chunky.WriteDataChunk(DataId, TextureSetDataVersion);
            chunky.WriteString(std::string_view());
            chunky.WriteU32(0);
            chunky.PopChunk();
            WriteTextureChunk(chunky, texture);
            chunky.PopChunk();
            saved = stream->Close();
        }
    }
    else if (const std::unique_ptr<ColourImage> image = TextureBuilder::ReadMipLevel(texture, 0))
    {
        saved = Image::Save(path, *image);
    }
    if (!saved)
    {
        throw std::runtime_error("texture '" + std::string(path) + "' can't be written");
    }
}

void LogTextureUsage()
{
    struct Usage
    {
        int count = 0;
        int64_t bytes = 0;
    };
    std::map<std::string, Usage> folders;
    Usage sum;
    for (sp::Object* object : sp::ListObjects(sp::Object::KindTexture))
    {
        const auto* texture = static_cast<const sp::Texture*>(object);
        fs::PathParts parts;
        const bool named = fs::SplitPath(texture->GetName(), parts);
        std::string folder = named ? parts.drive + parts.directory : "";
        fs::Canonicalize(folder);
        for (Usage* usage : {&folders[folder], &sum})
        {
            ++usage->count;
            usage->bytes += texture->GetByteCount();
        }
    }
    for (const auto& [folder, usage] : folders)
    {
        dbTracef("RenderAnim -- Texture Usage \"%s\" : # of textures=%d  memory usage=%d", folder,
                 usage.count, usage.bytes);
    }
    dbTracef("RenderAnim -- Sum Usage : # of textures=%d  memory usage=%d", sum.count, sum.bytes);
}
}
