#pragma once

#include <cstdint>
#include <vector>

namespace Dirt
{
/// The grass on one square of ground, as it lies in files.
struct GrassCell
{
    static constexpr uint8_t JitterMask = 63;
    static constexpr int VariantShift = 6;

    int GetVariant() const { return look >> VariantShift; }
    void SetVariant(int variant) { look = uint8_t((look & JitterMask) | variant << VariantShift); }

    float slopeX = 0, slopeZ = 0; // rise of the ground for each unit
    float height = 0;
    uint8_t type = 0;        // the manager's index + 1; 0: no grass
    uint8_t orientation = 0; // of the first tuft, 0 to 7
    uint8_t density = 255;   // scales the tufts
    uint8_t look = 0;        // 0 to 31, which frays the distances of detail, below the texture variant
};
static_assert(sizeof(GrassCell) == 16);

/// The grass of one chunk: a square of cells, row by row.
struct GrassGrid
{
    uint32_t seed = 0; // kept for the files
    uint32_t side = 0;
    std::vector<GrassCell> cells;
    uint32_t vertexCount = 0; // that all its tufts need
    uint32_t revision = 0;    // another one whenever a cell may have changed

    // What old files have in place of cells, until the manager has converted it.
    std::vector<uint8_t> oldTypes;
    std::vector<uint32_t> oldMask;
};
}
