#include "terrain/paint/pages/TextureMaterial.h"

#include "kits/fault/Fault.h"
#include "renderanim/texture/TextureBuilder.h"

namespace Dirt
{
namespace
{
constexpr std::string_view SpecularEnding = "_specular", NormalEnding = "_normal";

std::string AddEnding(std::string_view texture, std::string_view ending)
{
    std::string name(texture);
    const size_t dot = name.rfind('.'), slash = name.find_last_of("/\\");
    const bool hasExtension = dot != name.npos && (slash == name.npos || dot > slash);
    return name.insert(hasExtension ? dot : name.size(), ending);
}

std::unique_ptr<sp::Texture> LoadDiffuse(const char* name)
{
    try
    {
        if (sp::Texture* texture = ra::LoadTexture(name))
        {
            return std::unique_ptr<sp::Texture>(texture);
        }
        dbTimeStampedTracefAux("DIRT -- Unable to load texture '%s'", name);
    }
    catch (const std::runtime_error& error)
    {
        dbTimeStampedTracefAux("DIRT -- Unable to load texture '%s': %s", name, error.what());
    }
    return nullptr;
}

class TypeInfo : public Inv::ResourceTypeInfo
{
    const char* GetTypeName() const override { return "DirtTextureMaterial"; }

    bool TranslateName(std::string& out, const char* name) const override
    {
        InvUtil::TranslateResourceName(out, name);
        out.resize(std::min(out.find(SpecularEnding), out.size())); // the gloss belongs to the same material
        return true;
    }

    bool CanReload() const override { return true; }
    bool CanDeferLoading() const override { return true; }

    void PrepareToLoad(const char* name) override
    {
        ra::PrefetchTexture(name);
        ra::PrefetchTexture(SpecularName(name).c_str());
    }

    Inv::NamedResource* Load(const char* name) override
    {
        std::unique_ptr<sp::Texture> diffuse = LoadDiffuse(name);
        if (!diffuse)
        {
            return nullptr;
        }
        auto* material = new TextureMaterial;
        material->diffuse = std::move(diffuse);
        material->specular = LoadOptionalTexture(SpecularName(name));
        material->bump = LoadOptionalTexture(NormalName(name));
        material->SetName(name);
        return material;
    }

    Inv::NamedResource* LoadDefault(const char* name) override
    {
        dbWarningfAux(dbChannel("ART"), "Using default terrain texture material for %s", name);
        std::unique_ptr<sp::Texture> diffuse;
        try
        {
            diffuse.reset(ra::LoadTexture(TextureMaterial::DefaultSplat));
        }
        catch (const std::runtime_error& error)
        {
            dbTimeStampedTracefAux("DIRT -- Unable to load default texture '%s': %s", name, error.what());
        }
        if (!diffuse)
        {
            return nullptr;
        }
        auto* material = new TextureMaterial;
        material->diffuse = std::move(diffuse);
        return material;
    }

    /// Textures whose files have gone stay as they were.
    Inv::NamedResource* Reload(Inv::NamedResource* resource) override
    {
        auto& material = static_cast<TextureMaterial&>(*resource);
        if (const char* name = material.GetName())
        {
            const auto reload = [](std::unique_ptr<sp::Texture>& texture, const std::string& file) {
                if (std::unique_ptr<sp::Texture> fresh = LoadOptionalTexture(file))
                {
                    texture = std::move(fresh);
                }
            };
            reload(material.diffuse, name);
            reload(material.specular, SpecularName(name));
            reload(material.bump, NormalName(name));
        }
        return nullptr;
    }
};
}

Inv::ResourceTypeInfo& TextureMaterialSetTypeInfo()
{
    static TypeInfo* info = new TypeInfo; // resources may be released at the very end of the program
    return *info;
}

std::unique_ptr<sp::Texture> LoadOptionalTexture(const std::string& path)
{
    try
    {
        return std::unique_ptr<sp::Texture>(ra::LoadTexture(path.c_str()));
    }
    catch (const std::runtime_error&)
    {
        return nullptr;
    }
}

std::string SpecularName(std::string_view texture)
{
    return AddEnding(texture, SpecularEnding);
}

std::string NormalName(std::string_view texture)
{
    return AddEnding(texture, NormalEnding);
}
}
