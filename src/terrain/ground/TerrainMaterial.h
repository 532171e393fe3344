#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/core/Dictionary.h"

class Chunky;

namespace Dirt
{
/// Tells what the ground consists of at any place: "grass", "sand" and so on, in cells that cover the
/// playable part of the map.
class TerrainMaterial
{
public:
    static constexpr uint8_t None = 255;

    /// In world units, around the origin. Without cells at first.
    TerrainMaterial(float worldSizeX, float worldSizeZ);

    /// All cells are None afterwards.
    void SetGridSize(uint32_t width, uint32_t height);
    uint32_t GetGridWidth() const { return mWidth; }
    uint32_t GetGridHeight() const { return mHeight; }

    // None beyond the grid.
    uint8_t GetMaterialAtCell(uint32_t x, uint32_t y) const;
    uint8_t GetMaterialAt(float x, float z) const;

    /// Nothing happens beyond the grid.
    void SetMaterialAtCell(uint32_t x, uint32_t y, uint8_t material);

    /// Known names keep their number. None when there are too many.
    uint8_t AddMaterial(std::string_view name);
    uint8_t FindMaterial(std::string_view name) const;
    uint32_t GetMaterialCount() const { return uint32_t(mMaterials.size()); }

    // Empty and invalid for None and for numbers without a material.
    const char* GetMaterialName(uint8_t material) const;
    dca::Key GetMaterialKey(uint8_t material) const;

    void Save(Chunky& out) const;

    /// Throws Chunky::Exception for a damaged file; nothing changes then.
    void Load(Chunky& in);

private:
    struct Material
    {
        std::string name;
        dca::Key key;
    };

    float mWorldSizeX, mWorldSizeZ;
    uint32_t mWidth = 0, mHeight = 0;
    std::vector<uint8_t> mCells; // row by row
    std::vector<Material> mMaterials;
};
}
