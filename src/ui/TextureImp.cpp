#include "ui/TextureImp.h"

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureBuilder.h"
#include "ui/PrecacheFile.h"

namespace
{
constexpr const char* MissingTexture = "Data:Art/UI/MissingUI";

class TextureTypeInfo : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "RenderProxy Texture Object"; }
    void PrepareToLoad(const char* name) override { ra::PrefetchTexture(ra::AddDataRoot(name).c_str()); }

    Inv::NamedResource* Load(const char* name) override
    {
        const std::string path =
            Plat::Options::Exist("notextures") ? std::string(MissingTexture) : ra::AddDataRoot(name);
        auto texture = std::make_unique<RenderProxyImp::TextureImp>(path.c_str(), 0);
        return texture->Exists() ? texture.release() : nullptr;
    }

    Inv::NamedResource* LoadDefault(const char* name) override
    {
        dbWarningfAux(ArtChannel, "Using default UI texture for %s", name);
        return new RenderProxyImp::TextureImp(MissingTexture, 0);
    }

    /// The warehouse doesn't ask: the type says that it can't reload.
    Inv::NamedResource* Reload(Inv::NamedResource*) override
    {
        dbFatal(__FILE__, __LINE__, "texture pack handles reloading");
    }
};

/// Typefaces are added by name, never loaded.
class TypefaceTypeInfo : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "RenderProxy Typeface Object"; }
    Inv::NamedResource* Load(const char*) override { return nullptr; }
};

bool IsExcluded(const std::string& file, const std::vector<std::string>& excluded)
{
    return std::any_of(excluded.begin(), excluded.end(),
                       [&](const std::string& part) { return file.find(part) != std::string::npos; });
}

/// The file's path with its name in lower case and without extension.
bool GetTextureName(const std::string& path, std::string& file, std::string& out)
{
    fs::PathParts parts;
    if (!fs::SplitPath(path, parts))
    {
        return false;
    }
    file = ToLowerAscii(parts.name);
    return fs::MakePath(out, parts.drive, parts.directory, file, "");
}
}

RenderProxyImp::TextureImp::TextureImp(const char* path, uint32_t priority)
{
    SetName(path);
    if (ra::TexturePack* pack = GetTexturePack())
    {
        mFragment = pack->AddTexture(path, priority);
    }
}

RenderProxyImp::TextureImp::~TextureImp()
{
    if (ra::TexturePack* pack = mFragment >= 0 ? GetTexturePack() : nullptr)
    {
        pack->RemoveTexture(mFragment);
    }
}

void RenderProxyImp::TextureImp::GetSize(int& width, int& height)
{
    uint32_t w = 0, h = 0;
    const ra::TexturePack* pack = GetTexturePack();
    if (pack && pack->GetFragmentSize(mFragment, w, h))
    {
        width = int(w);
        height = int(h);
    }
    else
    {
        width = height = 0;
    }
}

bool RenderProxyImp::TextureImp::GetPageSize(int& width, int& height)
{
    uint32_t w = 0, h = 0;
    const ra::TexturePack* pack = GetTexturePack();
    const bool known = pack && pack->GetPageSize(mFragment, w, h);
    width = int(w);
    height = int(h);
    return known;
}

void RenderProxyImp::TextureImp::GetUV(float (&uvwh)[4])
{
    ra::TextureRect rect{0, 0, 1, 1};
    if (const ra::TexturePack* pack = GetTexturePack())
    {
        pack->GetFragmentInfo(mFragment, rect);
    }
    uvwh[0] = rect.left;
    uvwh[1] = rect.top;
    uvwh[2] = rect.width;
    uvwh[3] = rect.height;
}

bool RenderProxyImp::TextureImp::IsReady()
{
    const ra::TexturePack* pack = GetTexturePack();
    return pack && pack->IsFragmentReady(mFragment);
}

sp::Texture* RenderProxyImp::TextureImp::GetDeviceTexture()
{
    const ra::TexturePack* pack = GetTexturePack();
    return pack ? pack->GetTexture(mFragment) : nullptr;
}

namespace UIResources
{
Inv::ResourceTypeInfo& GetTextureType()
{
    static TextureTypeInfo* const type = new TextureTypeInfo; // widgets may let go at the very end
    return *type;
}

Inv::ResourceTypeInfo& GetTypefaceType()
{
    static TypefaceTypeInfo* const type = new TypefaceTypeInfo;
    return *type;
}

void FlushUnusedTextures()
{
    Inv::ResourceTypeInfo& type = GetTextureType();
    std::vector<Inv::Resource*> all(Inv::Warehouse::GetResourcesCount(type.GetTypeName()));
    for (unsigned i = 0; i < all.size(); ++i)
    {
        all[i] = Inv::Warehouse::GetResource(type.GetTypeName(), i).Get();
    }
    for (Inv::Resource* texture : all)
    {
        Inv::Warehouse::Flush(texture, type);
    }
}

void PrecacheTextures(uint32_t level)
{
    std::vector<PrecacheEntry> entries;
    LoadPrecacheFile("DATA:Art\\UI\\precache.lua", entries);
    for (const PrecacheEntry& entry : entries)
    {
        if (entry.folder.empty())
        {
            continue;
        }
        const std::vector<std::string>& excluded =
            entry.exclude[std::min<size_t>(level, entry.exclude.size() - 1)];
        for (const std::string& path : FilePath::FindFiles(entry.folder + "\\*.txq", false, 2))
        {
            std::string file, name;
            if (GetTextureName(path, file, name) && !IsExcluded(file, excluded) &&
                !Inv::Warehouse::FindNamedResource(name.c_str(), GetTextureType()))
            {
                Inv::Warehouse::AddResource(new RenderProxyImp::TextureImp(name.c_str(), 1),
                                            GetTextureType());
            }
        }
    }
}
}
