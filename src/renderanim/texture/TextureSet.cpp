#include "renderanim/texture/TextureSet.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureBuilder.h"

namespace ra
{
namespace
{

std::unique_ptr<sp::Texture> LoadOrWarn(const char* name)
{
    try
    {
        return std::unique_ptr<sp::Texture>(LoadTexture(name));
    }
    catch (const std::runtime_error& error)
    {
        dbWarningfAux(ArtChannel, "Texture [%s]: %s", name, error.what());
        return nullptr;
    }
}

class TypeInfo : public Inv::ResourceTypeInfo
{
    const char* GetTypeName() const override { return "TextureSet"; }
    bool CanReload() const override { return true; }
    void PrepareToLoad(const char* name) override { PrefetchTexture(name); }

    Inv::NamedResource* Load(const char* name) override
    {
        std::unique_ptr<sp::Texture> texture = LoadOrWarn(name);
        if (!texture)
        {
            return nullptr;
        }
        TextureSet* set = TextureSet::Create(texture.release());
        set->SetName(name);
        return set;
    }

    Inv::NamedResource* Reload(Inv::NamedResource* resource) override
    {
        sp::Texture* texture = static_cast<TextureSet*>(resource)->GetTexture();
        const std::unique_ptr<sp::Texture> fresh =
            resource->GetName() ? LoadOrWarn(resource->GetName()) : nullptr;
        if (texture && fresh && texture->Create(fresh->GetDescription()))
        {
            for (int i = 0; i < fresh->GetLevelCount(); ++i)
            {
                for (int slice = 0; slice < fresh->GetDescription().depth; ++slice)
                {
                    texture->CopyRegion(*fresh, {.level = i, .slice = slice});
                }
            }
        }
        return nullptr;
    }
};

class Watcher : public FilePath::IFileChangeNotify
{
public:
    void OnFileChanged(const char* path) override
    {
        std::string name;
        if (ResolveTexturePath(path, name))
        {
            Inv::Warehouse::Reload(Inv::Warehouse::FindNamedResource(name.c_str(), TextureSetTypeInfo()),
                                   TextureSetTypeInfo());
        }
    }
};
}

TextureSet::TextureSet(sp::Texture* texture) : mTexture(texture) {}

TextureSet::~TextureSet() = default;

TextureSet* TextureSet::Create(sp::Texture* texture, uint32_t)
{
    return new TextureSet(texture);
}

Inv::ResourceTypeInfo& TextureSetTypeInfo()
{
    static TypeInfo* info = new TypeInfo; // resources may be released at the very end of the program
    return *info;
}

bool LoadTextureSet(const char* name, Inv::ResourceRef& out)
{
    return Inv::ResourceRef::Load(name, out, TextureSetTypeInfo());
}

Inv::ResourceRef ReadTextureSet(Chunky& chunky)
{
    const Chunky::ChunkHeader folder = chunky.ReadFolderChunk(dbChannel("TSET"), 1);
    const uint32_t version = chunky.ReadDataChunk(dbChannel("DATA"), 3).GetVersion();
    std::string reference;
    if (version >= 2)
    {
        chunky.ReadString(reference);
    }
    const uint32_t flags = version >= 3 ? chunky.ReadU32() : 0;
    chunky.PopChunk();

    Inv::ResourceRef result;
    std::string path;
    if (ResolveTexturePath(reference.c_str(), path) && LoadTextureSet(path.c_str(), result))
    {
        chunky.PopChunk();
        return result;
    }
    Chunky::ChunkHeader header;
    while (chunky.PeekNextChunk(header))
    {
        if (header.GetID() != dbChannel("TXTR"))
        {
            continue;
        }
        if (sp::Texture* texture = ReadTextureChunk(chunky, nullptr, flags))
        {
            TextureSet* set = TextureSet::Create(texture);
            set->flags = flags;
            set->SetName(folder.GetName());
            result = Inv::Warehouse::AddResource(set, TextureSetTypeInfo());
        }
        break;
    }
    chunky.PopChunk();
    return result;
}

void WatchTextureFiles(bool on)
{
    static Watcher watcher;
    static bool watching = false;
    if (on && !watching)
    {
        FilePath::AttachFileChangeNotification(GetDataRoot(), &watcher);
    }
    else if (!on && watching)
    {
        FilePath::DetachFileChangeNotification(&watcher);
    }
    watching = on;
}
}
