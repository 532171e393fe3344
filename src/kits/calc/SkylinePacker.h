#pragma once

#include <cstdint>
#include <vector>

/// Places rectangles on one page, as far left as they go, and never takes a place back. Measures are in
/// cells.
class SkylinePacker
{
public:
    SkylinePacker(uint32_t width, uint32_t height);

    /// The top left corner of a free place. Nothing is taken and written when there is none.
    bool Allocate(uint32_t width, uint32_t height, uint32_t& x, uint32_t& y);

    uint32_t GetWidth() const { return mWidth; }
    uint32_t GetHeight() const { return uint32_t(mRowFill.size()); }

    /// What lies left of a rectangle counts as taken, used or not.
    uint64_t GetFreeArea() const { return mFreeArea; }

    // The right and bottom edges that were reached so far.
    uint32_t GetUsedWidth() const { return mUsedWidth; }
    uint32_t GetUsedHeight() const { return mUsedHeight; }

private:
    uint32_t mWidth;
    std::vector<uint32_t> mRowFill; // cells taken from the left edge, by row
    uint64_t mFreeArea;
    uint32_t mUsedWidth = 0, mUsedHeight = 0;
};
