#include "terrain/cover/GrassSet.h"

#include <algorithm>
#include <cstring>

#include "kits/calc/Text.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/cover/CoverSettings.h"

namespace Dirt
{
namespace
{
constexpr size_t MaxBladeHeights = 7;
constexpr uint32_t GrassPageWidth = 1024, GrassPageHeight = 512; // texels at the best detail
constexpr int BlockSide = 4, BlockBytes = 16;                    // of DXT3

/// The names of types come from maps: they must not lead out of their folder.
bool ReadGrassFile(LuaConfig& file, const char* folder, std::string_view name, const char* extension)
{
    return name.find("..") == name.npos && name.find(':') == name.npos &&
           LuaConfigSave::LoadLua(file, GrassSet::Folder + (folder + std::string(name)) + extension);
}

/// Calls the function inside each table of the list "blades".
template<class Visit> void ForEachBladeEntry(LuaConfig& file, const Visit& visit)
{
    AttributesLua tables(file);
    if (!tables.Enter("blades"))
    {
        return;
    }
    for (int i = 0; i < int(GrassSet::MaxBlades) * 2 && tables.Enter(i); ++i) // enough to find too many
    {
        std::string name;
        file.GetString("blade_name", name);
        visit(name);
        tables.Leave();
    }
    tables.Leave();
}

void ReadTint(LuaConfig& file, const char* name, MathPrim::PackedColour& tint)
{
    if (!file.TableExists(name) || !file.PushTable(name))
    {
        return;
    }
    constexpr std::pair<const char*, int> channels[] = {{"1", 16}, {"2", 8}, {"3", 0}, {"4", 24}};
    for (const auto& [key, shift] : channels)
    {
        if (int32_t value; LCGetInt(file, key, value))
        {
            tint = (tint & ~(255u << shift)) | (uint32_t(value) & 255) << shift;
        }
    }
    file.PopTable();
}

void ReadBlade(GrassBlade& blade)
{
    blade = {.name = blade.name};
    if (LuaConfig file; ReadGrassFile(file, "Blades/", blade.name, ".bdf"))
    {
        LCGetFloat(file, "scale", blade.scale);
        ReadTint(file, "tint", blade.tint);
        ReadTint(file, "tint_variation", blade.tintVariation);
    }
}

std::unique_ptr<sp::Texture> LoadBladeTexture(const std::string& path)
{
    try
    {
        std::unique_ptr<sp::Texture> texture(ra::LoadTexture(path.c_str(), ra::LoadAsStored));
        if (texture && texture->GetDescription().format == sp::Texture::FormatDxt3)
        {
            return texture;
        }
    }
    catch (const std::runtime_error& error)
    {
        dbTimeStampedTracefAux("GRASS -- %s", error.what());
    }
    return nullptr;
}
}

uint32_t GrassType::CountVertices() const
{
    constexpr uint32_t perTuft = 12; // three quads
    uint32_t count = 0;
    for (const Entry& entry : entries)
    {
        count += perTuft * uint32_t(entry.tuftCount);
    }
    return count;
}

GrassSet::GrassSet() = default;
GrassSet::~GrassSet() = default;

int GrassSet::FindType(std::string_view name) const
{
    const auto found =
        std::ranges::find_if(mTypes, [&](auto& type) { return StrEqualNoCase(type.name, name); });
    return found == mTypes.end() ? -1 : int(found - mTypes.begin());
}

int GrassSet::FindBlade(std::string_view name) const
{
    const auto found =
        std::ranges::find_if(mBlades, [&](auto& blade) { return StrEqualNoCase(blade.name, name); });
    return found == mBlades.end() ? -1 : int(found - mBlades.begin());
}

bool GrassSet::AddType(std::string_view name)
{
    if (FindType(name) >= 0)
    {
        return true;
    }
    if (mTypes.size() >= MaxTypes)
    {
        dbTimeStampedTracefAux("GRASS -- Could not add grass type '%s' because the maximum number of grass "
                               "types has been reached (%d).",
                               name, int(MaxTypes));
        return false;
    }
    LuaConfig file;
    if (!ReadGrassFile(file, "Types/", name, ".gdf"))
    {
        dbTimeStampedTracefAux("GRASS -- Could not add grass type '%s' because it does not exist.", name);
        return false;
    }
    std::vector<GrassBlade> added;
    ForEachBladeEntry(file, [&](const std::string& blade) {
        const auto isSame = [&](const GrassBlade& other) { return StrEqualNoCase(other.name, blade); };
        if (FindBlade(blade) < 0 && std::ranges::none_of(added, isSame))
        {
            added.push_back({.name = blade});
        }
    });
    if (mBlades.size() + added.size() > MaxBlades)
    {
        dbTimeStampedTracefAux("GRASS -- The grass type '%s' could not be added because there are not enough "
                               "room for its blades.",
                               name);
        return false;
    }
    mTypes.push_back({std::string(name)});
    mBlades.insert(mBlades.end(), added.begin(), added.end());
    return true;
}

void GrassSet::AddEmptyType(std::string_view name)
{
    if (mTypes.size() < MaxTypes)
    {
        mTypes.push_back({std::string(name)});
    }
}

void GrassSet::RemoveType(size_t index)
{
    mTypes.erase(mTypes.begin() + ptrdiff_t(index));
    std::vector<bool> isUsed(mBlades.size());
    for (GrassType& type : mTypes)
    {
        for (const GrassType::Entry& entry : std::exchange(type.entries, {}))
        {
            if (entry.blade >= 0)
            {
                isUsed[size_t(entry.blade)] = true;
            }
        }
    }
    for (size_t i = mBlades.size(); i-- > 0;)
    {
        if (!isUsed[i])
        {
            mBlades.erase(mBlades.begin() + ptrdiff_t(i));
        }
    }
}

void GrassSet::ReadType(GrassType& type) const
{
    type.entries.clear();
    LuaConfig file;
    if (!ReadGrassFile(file, "Types/", type.name, ".gdf"))
    {
        return;
    }
    float scale = 1;
    LCGetFloat(file, "scale", scale);
    ForEachBladeEntry(file, [&](const std::string& blade) {
        if (type.entries.size() == MaxBlades)
        {
            return;
        }
        GrassType::Entry entry{.blade = FindBlade(blade)};
        if (entry.blade < 0)
        {
            dbTimeStampedTracefAux(
                "GRASS -- Grass type specifies the blade '%s', but it is not in the current set of blades!",
                blade);
        }
        LCGetInt(file, "mesh", entry.mesh);
        LCGetInt(file, "num_tufts", entry.tuftCount);
        entry.mesh = std::clamp(entry.mesh, 0, 1);
        entry.tuftCount = std::clamp(entry.tuftCount, 0, GrassType::MaxTufts);
        float heights[MaxBladeHeights];
        const size_t count = LuaReadFloatList("blade_heights", file, heights, MaxBladeHeights);
        for (size_t i = 0; i < count; ++i)
        {
            entry.heights.push_back(heights[i] / 255 * scale);
        }
        type.entries.push_back(std::move(entry));
    });
}

/// Transparent black at every level.
bool GrassSet::CreatePage(int detail)
{
    mPage.reset(TextureBuilder::CreateTexture({.width = std::max(GrassPageWidth >> detail, 1u),
                                               .height = std::max(GrassPageHeight >> detail, 1u),
                                               .format = sp::Texture::FormatDxt3,
                                               .levels = 0}));
    if (!mPage)
    {
        dbTimeStampedTracefAux("GRASS -- Could not create texture page!");
        return false;
    }
    mPage->SetName("Grass texture page");
    constexpr uint8_t block[BlockBytes] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0};
    for (int level = 0; level < mPage->GetLevelCount(); ++level)
    {
        if (sp::Texture::Locked locked; mPage->LockRegion({.level = level}, 1, locked))
        {
            const int rows = std::max((mPage->GetHeight() >> level) / BlockSide, 1);
            for (int at = 0; at < rows * locked.pitch; at += BlockBytes)
            {
                std::memcpy(locked.data + at, block, BlockBytes);
            }
            mPage->Unlock();
        }
    }
    return true;
}

GrassBlade::Place GrassSet::PackTexture(const std::string& path, int detail, SkylinePacker& packer)
{
    const std::unique_ptr<sp::Texture> texture = LoadBladeTexture(path);
    if (!texture)
    {
        dbWarningfAux(ArtChannel, "GRASS -- Could not load blade texture '%s' (may not be DXT3).", path);
        return {};
    }
    const int width = std::max(texture->GetWidth() >> detail, 1);
    const int height = std::max(texture->GetHeight() >> detail, 1);
    const auto toBlocks = [](int texels) {
        return uint32_t((texels + BlockSide - 1) / BlockSide * BlockSide);
    };
    uint32_t x = 0, y = 0;
    if (!packer.Allocate(toBlocks(width), toBlocks(height), x, y))
    {
        dbWarningfAux(ArtChannel,
                      "GRASS -- Blade texture %s (%dx%d) is too large to fit in the texture page!", path,
                      width, height);
        return {0, 0, 1, 1};
    }
    // Levels whose place would cut through a block are refused by the page, and stay empty.
    for (int level = 0; level + detail < texture->GetLevelCount() && level < mPage->GetLevelCount(); ++level)
    {
        mPage->CopyRegion(*texture, {.level = level + detail},
                          {int(x) >> level, int(y) >> level, std::max(width >> level, 1),
                           std::max(height >> level, 1), level});
    }
    const float pageWidth = float(mPage->GetWidth()), pageHeight = float(mPage->GetHeight());
    return {float(x) / pageWidth, float(y) / pageHeight, float(width) / pageWidth,
            float(height) / pageHeight};
}

void GrassSet::Reload()
{
    mPage.reset();
    std::ranges::for_each(mBlades, ReadBlade);
    for (GrassType& type : mTypes)
    {
        ReadType(type);
    }
    const int detail = CoverSettings::GetTerrainDetail();
    if (mBlades.empty() || !sp::Device::Instance() || !CreatePage(detail))
    {
        return;
    }
    SkylinePacker packer{uint32_t(mPage->GetWidth()), uint32_t(mPage->GetHeight())};
    constexpr const char* variants[TerrainGrassInterface::VariantCount] = {"_", "_crushed_", "_burnt_"};
    for (GrassBlade& blade : mBlades)
    {
        for (size_t i = 0; i < blade.places.size(); ++i)
        {
            blade.places[i] = PackTexture(Folder + ("Blades/Textures/" + blade.name) + variants[i] + "01.dds",
                                          detail, packer);
        }
    }
}
}
