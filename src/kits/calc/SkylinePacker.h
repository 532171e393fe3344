#pragma once

#include <cstdint>
#include <vector>

/// Places rectangles on one page, as far left as they go, and never takes a place back. Measures are in
/// cells.
class SkylinePacker
{
public:
    SkylinePacker(std::uint32_t width, std::uint32_t height);

    /// The top left corner of a free place. Nothing is taken and written when there is none.
    bool Allocate(std::uint32_t width, std::uint32_t height, std::uint32_t& x, std::uint32_t& y);

    std::uint32_t GetWidth() const { return mWidth; }
    std::uint32_t GetHeight() const { return static_cast<std::uint32_t>(mRowFill.size()); }

    /// What lies left of a rectangle counts as taken, used or not.
    std::uint64_t GetFreeArea() const { return mFreeArea; }

    // The right and bottom edges that were reached so far.
    std::uint32_t GetUsedWidth() const { return mUsedWidth; }
    std::uint32_t GetUsedHeight() const { return mUsedHeight; }

private:
    std::uint32_t mWidth;
    std::vector<std::uint32_t> mRowFill; // cells taken from the left edge, by row
    std::uint64_t mFreeArea;
    std::uint32_t mUsedWidth = 0, mUsedHeight = 0;
};
