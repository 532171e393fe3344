#include "terrain/ground/DeformationMask.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/ground/WaterMap.h"

namespace Dirt
{
namespace
{
constexpr uint32_t MaskPlanChunk = dbChannel("PLAN");
constexpr int ShoreReach = 3; // vertices
}

DeformationMask::DeformationMask(uint32_t width, uint32_t height)
    : mWidth(width), mHeight(height), mCounts(size_t(width) * height)
{}

void DeformationMask::Compute(const HeightGrid& ground, const WaterMap& water)
{
    if (ground.GetWidth() != mWidth || ground.GetHeight() != mHeight)
    {
        return;
    }
    // A square is a row of columns: first what lies within reach along x, then along y.
    constexpr uint8_t wet = 1, dry = 2;
    const int width = int(mWidth), height = int(mHeight);
    std::vector<uint8_t> alongX(mCounts.size());
    for (int y = 0; y < height; ++y)
    {
        for (int x = 0; x < width; ++x)
        {
            const uint8_t kind = water.GetHeightAt(x, y) > ground.GetHeightAt(x, y) ? wet : dry;
            for (int i = std::max(x - ShoreReach, 0); i <= std::min(x + ShoreReach, width - 1); ++i)
            {
                alongX[GetIndex(i, y)] |= kind;
            }
        }
    }
    for (int y = 0; y < height; ++y)
    {
        for (int x = 0; x < width; ++x)
        {
            uint8_t kinds = 0;
            for (int j = std::max(y - ShoreReach, 0); j <= std::min(y + ShoreReach, height - 1); ++j)
            {
                kinds |= alongX[GetIndex(x, j)];
            }
            if (kinds == (wet | dry))
            {
                mCounts[GetIndex(x, y)] = 1;
            }
        }
    }
}

void DeformationMask::Unlock(int x, int y)
{
    uint8_t& count = mCounts[GetIndex(x, y)];
    count -= count > 0;
}

void DeformationMask::Save(Chunky& out) const
{
    out.WriteDataChunk(MaskPlanChunk, 1001);
    out.WriteU32(mWidth);
    out.WriteU32(mHeight);
    out.WriteArray(mCounts.data(), mCounts.size());
    out.PopChunk();
}

void DeformationMask::Load(Chunky& in)
{
    const uint32_t version = in.ReadDataChunk(MaskPlanChunk, 1001).GetVersion();
    if (in.ReadU32() != mWidth || in.ReadU32() != mHeight)
    {
        throw Chunky::Exception("deformation mask of another ground", Chunky::Exception::BadData);
    }
    std::vector<uint8_t> counts(mCounts.size());
    if (version > 1000)
    {
        in.ReadArray(counts.data(), counts.size());
    }
    else
    {
        std::vector<uint32_t> words((mWidth + 31) / 32); // of one row, a bit for each vertex
        for (int y = 0; y < int(mHeight); ++y)
        {
            in.ReadArray(words.data(), words.size());
            for (int x = 0; x < int(mWidth); ++x)
            {
                counts[GetIndex(x, y)] = words[size_t(x / 32)] >> x % 32 & 1;
            }
        }
    }
    in.PopChunk();
    mCounts = std::move(counts);
}
}
