#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Types.h"

namespace Dirt
{
/// Heights at the vertices of a grid, and how much each vertex matters for the shape: its level. A mesh of
/// the ground with threshold t is made of the vertices with at least level t.
///
/// Coordinates are not checked.
class HeightGrid
{
public:
    static constexpr uint8_t NoLevel = 255; // stored; reads as -1

    HeightGrid() = default;
    HeightGrid(uint32_t width, uint32_t height, float spacing, float level = 0);

    uint32_t GetWidth() const { return mWidth; }
    uint32_t GetHeight() const { return mHeight; } // rows
    float GetSpacing() const { return mSpacing; }

    float GetHeightAt(int x, int y) const { return mHeights[GetIndex(x, y)]; }
    void SetHeightAt(int x, int y, float value) { mHeights[GetIndex(x, y)] = value; }

    /// The lowest and highest inside a rectangle, both ends included.
    struct Range
    {
        float min = 0, max = 0;
    };
    Range GetRange(const MathPrim::Rect2i& rect) const;

    /// From the neighbours on all four sides.
    Math::Vector3f GetNormalAt(int x, int y) const;

    int GetLevel(int x, int y) const
    {
        const uint8_t level = mLevels[GetIndex(x, y)];
        return level == NoLevel ? -1 : level;
    }
    void SetLevel(int x, int y, int level) { mLevels[GetIndex(x, y)] = uint8_t(level); }

    /// Never lowers it. True when that changed anything.
    bool RaiseLevel(int x, int y, int level);
    void ClearLevel(int x, int y) { mLevels[GetIndex(x, y)] = NoLevel; }
    void ClearLevels();

    std::vector<float>& GetHeights() { return mHeights; } // rows of x
    const std::vector<float>& GetHeights() const { return mHeights; }
    std::vector<uint8_t>& GetLevels() { return mLevels; }
    const std::vector<uint8_t>& GetLevels() const { return mLevels; }

private:
    size_t GetIndex(int x, int y) const { return size_t(y) * mWidth + size_t(x); }

    uint32_t mWidth = 0, mHeight = 0;
    float mSpacing = 1;
    std::vector<float> mHeights;
    std::vector<uint8_t> mLevels;
};
}
