#include "kits/calc/SkylinePacker.h"

#include <algorithm>

SkylinePacker::SkylinePacker(std::uint32_t width, std::uint32_t height)
    : mWidth(width), mRowFill(height), mFreeArea(std::uint64_t(width) * height)
{}

bool SkylinePacker::Allocate(std::uint32_t width, std::uint32_t height, std::uint32_t& x, std::uint32_t& y)
{
    if (width > mWidth || height > GetHeight() || std::uint64_t(width) * height > mFreeArea)
    {
        return false;
    }

    // the run of rows whose fullest row is filled least; the first one among equals
    std::uint32_t bestX = mWidth, bestY = 0;
    for (std::uint32_t row = 0; row <= GetHeight() - height; ++row)
    {
        std::uint32_t fill = 0;
        for (std::uint32_t i = row; i < row + height && fill < bestX; ++i)
        {
            fill = std::max(fill, mRowFill[i]);
        }
        if (fill < bestX)
        {
            bestX = fill;
            bestY = row;
        }
    }
    if (width > mWidth - bestX)
    {
        return false;
    }

    const std::uint32_t right = bestX + width;
    for (std::uint32_t i = bestY; i < bestY + height; ++i)
    {
        mFreeArea -= right - mRowFill[i];
        mRowFill[i] = right;
    }
    mUsedWidth = std::max(mUsedWidth, right);
    mUsedHeight = std::max(mUsedHeight, bestY + height);
    x = bestX;
    y = bestY;
    return true;
}
