#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/calc/SkylinePacker.h"
#include "kits/world/TerrainVis.h"

namespace sp
{
class Texture;
}

namespace Dirt
{
/// One image of grass in its three variants, from a ".bdf" file and its textures.
struct GrassBlade
{
    /// In fractions of the page. Without height there is no such texture.
    struct Place
    {
        float left = 0, top = 0, width = 0, height = 0;
    };

    std::string name;
    float scale = 1;
    MathPrim::PackedColour tint = 0xFFFFFFFF, tintVariation = 0;
    std::array<Place, TerrainGrassInterface::VariantCount> places{};
};

/// What grows in a cell, from a ".gdf" file.
struct GrassType
{
    static constexpr int MaxTufts = 6;

    struct Entry
    {
        int blade = -1; // index in the set; -1: it has no such blade
        int mesh = 0;   // tuft template
        int tuftCount = 0;
        std::vector<float> heights{}; // of each tuft
    };

    /// That one cell needs at most.
    uint32_t CountVertices() const;

    std::string name;
    std::vector<Entry> entries{};
};

/// The types and blades that a map uses, and the one page that holds all their textures. Names ignore letter
/// case. What fails is traced and changes nothing.
class GrassSet
{
public:
    static constexpr size_t MaxTypes = 84, MaxBlades = 32;
    static constexpr const char* Folder = "DATA:Art/Scenarios/Grass/";

    GrassSet();
    ~GrassSet();

    /// True when the set has the type afterwards. It grows nothing before the next Reload.
    bool AddType(std::string_view name);

    /// Holds the number of a type that can't be added, so that the later ones keep theirs.
    void AddEmptyType(std::string_view name);

    /// With the blades that no other type uses. Later types move down; a Reload must follow.
    void RemoveType(size_t index);

    /// -1 when there is none.
    int FindType(std::string_view name) const;

    /// Reads all files again and packs the page anew.
    void Reload();

    const std::vector<GrassType>& GetTypes() const { return mTypes; }
    const std::vector<GrassBlade>& GetBlades() const { return mBlades; }
    sp::Texture* GetPage() const { return mPage.get(); } // null without a device or a blade

private:
    int FindBlade(std::string_view name) const;
    void ReadType(GrassType& type) const;
    bool CreatePage(int detail);
    GrassBlade::Place PackTexture(const std::string& path, int detail, SkylinePacker& packer);

    std::vector<GrassBlade> mBlades;
    std::vector<GrassType> mTypes;
    std::unique_ptr<sp::Texture> mPage;
};
}
