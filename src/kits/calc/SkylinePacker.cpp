#include "kits/calc/SkylinePacker.h"

#include <algorithm>

SkylinePacker::SkylinePacker(uint32_t width, uint32_t height)
    : mWidth(width), mRowFill(height), mFreeArea(uint64_t(width) * height)
{}

bool SkylinePacker::Allocate(uint32_t width, uint32_t height, uint32_t& x, uint32_t& y)
{
    if (width > mWidth || height > GetHeight() || uint64_t(width) * height > mFreeArea)
    {
        return false;
    }

    // the run of rows whose fullest row is filled least; the first one among equals
    uint32_t bestX = mWidth, bestY = 0;
    for (uint32_t row = 0; row <= GetHeight() - height; ++row)
    {
        uint32_t fill = 0;
        for (uint32_t i = row; i < row + height && fill < bestX; ++i)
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

    const uint32_t right = bestX + width;
    for (uint32_t i = bestY; i < bestY + height; ++i)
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
