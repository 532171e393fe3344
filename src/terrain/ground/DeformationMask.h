#pragma once

#include <cstdint>
#include <vector>

class Chunky;

namespace Dirt
{
class HeightGrid;
class WaterMap;

/// How often each vertex of the ground is locked against deformation. Coordinates are not checked.
class DeformationMask
{
public:
    /// Nothing is locked.
    DeformationMask(uint32_t width, uint32_t height);

    /// Locks the shores: all that has both wet and dry ground within three vertices.
    void Compute(const HeightGrid& ground, const WaterMap& water);

    bool IsLocked(int x, int y) const { return mCounts[GetIndex(x, y)] > 0; }
    void Lock(int x, int y) { ++mCounts[GetIndex(x, y)]; }
    void Unlock(int x, int y);

    // One data chunk. Load throws Chunky::Exception, for a mask of another size too.
    void Save(Chunky& out) const;
    void Load(Chunky& in);

private:
    size_t GetIndex(int x, int y) const { return size_t(y) * mWidth + size_t(x); }

    uint32_t mWidth, mHeight;
    std::vector<uint8_t> mCounts;
};
}
