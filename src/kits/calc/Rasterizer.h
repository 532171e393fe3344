#pragma once

#include <cstdint>
#include <vector>

namespace MathAlgo
{
struct RasterVertex
{
    float x, y; // in cells, whose centres lie at whole numbers
    float w;    // perspective divisor, 1 for none
    float a, b; // carried across the triangle
};

/// Fills triangles on a grid.
class Rasterizer
{
public:
    virtual ~Rasterizer() = default;

    /// Calls Plot for every cell within the bounds whose centre the triangle covers. Cells on a left or top
    /// edge belong to it, on a right or bottom edge they don't, so that neighbours share none. Triangles that
    /// run the other way than x to y cover nothing.
    void RasterizeTriangle(const RasterVertex (&triangle)[3]);

    // Cells at the border are inside. Empty at first.
    int32_t xMin = INT32_MAX, xMax = INT32_MIN, yMin = INT32_MAX, yMax = INT32_MIN;

protected:
    virtual void Plot(int32_t x, int32_t y, float a, float b) = 0;
};

/// One bit for each cell of a grid.
class BitGrid
{
public:
    /// All bits clear.
    void Resize(uint32_t width, uint32_t height);

    uint32_t GetWidth() const { return mWidth; }
    uint32_t GetHeight() const { return mHeight; }

    // Row by row, each from a new word on; the lowest bit comes first.
    uint32_t GetWordsPerRow() const { return mWidth / 32 + (mWidth % 32 != 0); }
    std::vector<uint32_t>& GetWords() { return mWords; }
    const std::vector<uint32_t>& GetWords() const { return mWords; }

private:
    uint32_t mWidth = 0, mHeight = 0;
    std::vector<uint32_t> mWords;
};
}
