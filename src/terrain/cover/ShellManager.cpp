#include "terrain/cover/ShellManager.h"

#include <algorithm>
#include <cstring>

#include "kits/core/DataFile.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/GroundParts.h"
#include "terrain/cover/LitShader.h"

namespace Dirt
{
namespace
{
constexpr const char* ShellFile = "data:art/scenarios/shell_materials.lua";
constexpr float UnitsPerShell = 16; // of distance, after which one more layer is left out
constexpr auto ShellLayerComponent = sp::VertexComponent(14);

std::unique_ptr<sp::Texture> LoadShellTexture(const std::string& name)
{
    for (const char* tried : {name.c_str(), "default_shell"})
    {
        try
        {
            const std::string path = std::string("data:art/scenarios/textures/shells/") + tried;
            if (sp::Texture* texture = ra::LoadTexture(path.c_str(), ra::LoadForModels))
            {
                return std::unique_ptr<sp::Texture>(texture);
            }
        }
        catch (const std::runtime_error& error)
        {
            dbWarningfAux(ArtChannel, "SHELLMANAGER -- %s", error.what());
        }
    }
    return nullptr;
}
}

ShellManager::ShellManager(const GroundParts& parts)
    : mParts(parts), mBorder(parts.layout.spacing < 1 ? 0 : int(4 / std::trunc(parts.layout.spacing)))
{
    Init(false);
}

ShellManager::~ShellManager() = default;

void ShellManager::Release()
{
    mMaterialIds.reset();
    mHeights.reset();
    mTextures = {};
    mMappings.clear();
    mShellIds.clear();
}

bool ShellManager::Init(bool updateTexture)
{
    Release();
    if (Plat::Options::Exist("noterrainshells") || !CoverSettings::CanDrawInstances() ||
        !CreateMaterialIDTexture())
    {
        Release();
        return false;
    }
    if (DataFile file(ShellFile); file.IsLoaded())
    {
        ReadLook(file);
        ReadMappings(file);
        file.TellUnread();
    }
    else
    {
        dbTimeStampedTracefAux("SHELLMANAGER -- Could not load '%s'.", ShellFile);
    }
    if (mMappings.empty())
    {
        Release();
        return false;
    }
    MapNewMaterials();
    if (updateTexture)
    {
        UpdateMaterialIDTexture(mParts.GetPlayableCells());
    }
    CreateLayers();
    return true;
}

bool ShellManager::CreateMaterialIDTexture()
{
    const MathPrim::Rect2i cells = mParts.GetPlayableCells();
    mMaterialIds.reset(
        TextureBuilder::CreateTexture({.width = uint32_t(cells.xmax - cells.xmin + 2 * mBorder),
                                       .height = uint32_t(cells.ymax - cells.ymin + 2 * mBorder)}));
    if (!mMaterialIds)
    {
        dbTimeStampedTracefAux("SHELLMANAGER -- Failed to create material ID texture.");
        return false;
    }
    mMaterialIds->SetName("Shell_MaterialIDs");
    sp::Texture::Locked locked;
    if (!mMaterialIds->LockRegion({}, 1, locked))
    {
        dbTimeStampedTracefAux("SHELLMANAGER -- Failed to clear material ID texture.");
        return false;
    }
    std::memset(locked.data, 0, size_t(locked.pitch) * size_t(mMaterialIds->GetHeight()));
    mMaterialIds->Unlock();
    return true;
}

void ShellManager::ReadLook(LuaConfig& file)
{
    LCGetFloat(file, "ShellSpacing", mSpacing);
    if (float factor; LCGetFloat(file, "ShellBlendFactor", factor))
    {
        mBlendFactor = factor > 0 ? 1 / factor : 1;
    }
    LCGetInt(file, "ShellBlendType", mBlendType);

    std::vector<std::string> names;
    LuaReadStringList(file, "Shells", names);
    for (size_t i = 0; i < std::min(names.size(), mTextures.size()); ++i)
    {
        mTextures[i] = LoadShellTexture(names[i]);
    }
    std::string heights = "shell_heights";
    file.GetString("ShellHeights", heights);
    mHeights = LoadShellTexture(heights);
}

void ShellManager::ReadMappings(LuaConfig& file)
{
    AttributesLua tables(file);
    if (!tables.Enter("MaterialID_Mappings"))
    {
        return;
    }
    for (int i = 0; tables.Enter(i); ++i)
    {
        Mapping mapping;
        const bool isWhole = file.GetString("1", mapping.material) && LCGetULong(file, "2", mapping.shell);
        tables.Leave();
        if (!isWhole)
        {
            break;
        }
        if (mapping.shell >= TextureCount)
        {
            dbTimeStampedTracefAux("SHELLMANAGER -- MaterialID mapping %d out of range (%d). Remapping to 0.",
                                   i, mapping.shell);
            mapping.shell = 0;
        }
        mMappings.push_back(std::move(mapping));
    }
    tables.Leave();
}

void ShellManager::MapNewMaterials()
{
    const TerrainMaterial& materials = *mParts.terrainMaterial;
    for (size_t i = mShellIds.size(); i < materials.GetMaterialCount(); ++i)
    {
        const dca::Key key = materials.GetMaterialKey(uint8_t(i));
        if (key == dca::Key::INVALID)
        {
            dbTimeStampedTracefAux("SHELLMANAGER -- '%d' is not a valid terrain material!", int(i));
        }
        const auto found = std::ranges::find_if(
            mMappings, [&](const Mapping& one) { return dca::GetKey(one.material) == key; });
        mShellIds.push_back(found == mMappings.end() ? -1 : int(found->shell));
    }
}

void ShellManager::CreateLayers()
{
    constexpr int32_t indices[LayerCount] = {0, 1, 2, 3, 4};
    sp::VertexSet::ComponentList list;
    list.Add(ShellLayerComponent, sp::TypeInt);
    for (int dropped = 0; dropped < LayerCount; ++dropped)
    {
        std::unique_ptr<sp::VertexSet>& layers = mLayers[size_t(dropped)];
        layers.reset(sp::Device::Instance()->CreateVertexSet());
        layers->SetName("Terrain per-instance data");
        if (!layers->Create(list, sp::UsageStatic, LayerCount - dropped) ||
            !layers->WriteArray(ShellLayerComponent, indices + dropped, 0, LayerCount - dropped))
        {
            dbTimeStampedTracefAux(
                "SHELLMANAGER -- Unable to create the vertex set for per-shell instance data.");
            layers.reset();
        }
    }
}

uint32_t ShellManager::SampleCell(int column, int row) const
{
    const auto [x, z] = mParts.layout.VertexToWorld(column, row);
    const Math::Vector2f samples[] = {{x, z + 1}, {x - 1, z}, {x, z}, {x + 1, z}, {x, z - 1}};
    uint32_t sums[TextureCount] = {};
    for (const Math::Vector2f& sample : samples)
    {
        const uint8_t material = mParts.terrainMaterial->GetMaterialAt(sample.x, sample.y);
        if (material < mShellIds.size() && mShellIds[material] >= 0)
        {
            sums[mShellIds[material]] += 255;
        }
    }
    const sp::Texture::PixelLayout layout = sp::Texture::GetPixelLayout(sp::Texture::FormatColour);
    uint32_t texel = 0;
    for (int channel = 0; channel < TextureCount; ++channel)
    {
        texel |= sums[channel] / uint32_t(std::size(samples)) << layout.shift[channel];
    }
    return texel;
}

void ShellManager::UpdateMaterialIDTexture(const MathPrim::Rect2i& cells)
{
    const MathPrim::Rect2i map = mParts.GetPlayableCells();
    const int left = std::max(cells.xmin, map.xmin), right = std::min(cells.xmax, map.xmax);
    const int top = std::max(cells.ymin, map.ymin), bottom = std::min(cells.ymax, map.ymax);
    if (!IsUsable() || left >= right || top >= bottom)
    {
        return;
    }
    MapNewMaterials();
    sp::Texture::Locked locked;
    if (!mMaterialIds->LockRegion(
            {mBorder + left - map.xmin, mBorder + top - map.ymin, right - left, bottom - top}, 1, locked))
    {
        dbTimeStampedTracefAux("SHELLMANAGER -- Could not lock material ID texture.");
        return;
    }
    for (int row = top; row < bottom; ++row)
    {
        auto* texel = reinterpret_cast<uint32_t*>(locked.data + (row - top) * locked.pitch);
        for (int column = left; column < right; ++column)
        {
            *texel++ = SampleCell(column, row);
        }
    }
    mMaterialIds->Unlock();
}

sp::VertexSet* ShellManager::GetLayers(float distance) const
{
    return distance < UnitsPerShell * LayerCount ? mLayers[size_t(distance / UnitsPerShell)].get() : nullptr;
}

void ShellManager::SetShellParameters(LitShader& shader) const
{
    if (!IsUsable())
    {
        return;
    }
    constexpr const char* names[TextureCount] = {"shellTexture0", "shellTexture1", "shellTexture2",
                                                 "shellTexture3"};
    for (size_t i = 0; i < TextureCount; ++i)
    {
        shader.SetTexture(names[i], mTextures[i].get());
    }
    shader.SetTexture("shellMaterialTexture", mMaterialIds.get());
    shader.SetTexture("shellHeightTexture", mHeights.get());
    shader.Set("shellOffset", mSpacing);
    shader.Set("shellBlendFactor", mBlendFactor);
    shader.Set("shellCount", float(LayerCount));

    // the corner of each cell in the middle of its texel
    const MathPrim::Rect2i map = mParts.GetPlayableCells();
    const Math::Vector2f first = mParts.layout.VertexToWorld(map.xmin - mBorder, map.ymin - mBorder);
    const float width = float(mMaterialIds->GetWidth()), height = float(mMaterialIds->GetHeight());
    const float scaleX = 1 / (width * mParts.layout.spacing), scaleY = 1 / (height * mParts.layout.spacing);
    shader.Set("shellScaleOffset", Math::Vector4f{scaleX, scaleY, 0.5f / width - first.x * scaleX,
                                                  0.5f / height - first.y * scaleY});

    sp::Device& device = *sp::Device::Instance();
    device.SetOption(KeyOf("shells"), KeyOf(mBlendType == 1 ? "modulate" : "lerp"));
    if (anisotropic)
    {
        device.SetOption(KeyOf("anisotrophic"), KeyOf("on"));
    }
}

void ShellManager::ClearShellParameters() const
{
    if (IsUsable())
    {
        sp::Device::Instance()->ClearOption(KeyOf("anisotrophic"));
        sp::Device::Instance()->ClearOption(KeyOf("shells"));
    }
}
}
