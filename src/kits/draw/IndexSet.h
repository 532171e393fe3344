#pragma once

#include <cstdint>
#include <vector>

#include "kits/draw/Object.h"
#include "kits/draw/Types.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// 16-bit indices into a vertex set, kept in system memory and sent to the card at the next draw.
class IndexSet : public Object
{
public:
    static constexpr int MaxCount = 1 << 24;

    IndexSet();
    ~IndexSet() override;

    bool Create(int usage, int count = 0);
    int GetUsage() const { return mUsage; }

    /// Memory never shrinks, so that a lock stays good while the count goes down and up again.
    bool SetCount(int);
    bool SetSizeNonDestructive(int count) { return SetCount(count); }
    int GetCount() const { return mCount; }

    void SetPrimitive(int primitive) { mPrimitive = primitive; }
    int GetPrimitive() const { return mPrimitive; }

    /// The part that is drawn; all of it at first.
    void SetRange(int first, int count);
    void GetRange(int& first, int& count) const;
    void ResetRange();

    /// Null outside the set; count -1 means to the end.
    uint16_t* Lock(int mode, int first = 0, int count = -1);
    void Unlock();

    /// False outside the set.
    bool SetIndecies(int first, int count, const uint16_t*);
    bool GetIndecies(int first, int count, uint16_t*) const;

private:
    friend class Renderer;

    bool Contains(int first, int count) const;
    void MarkDirty(int first, int count);

    int mUsage = UsageStatic;
    int mPrimitive = DrawTriangles;
    int mCount = 0;
    int mRangeFirst = 0, mRangeCount = -1; // -1: to the end
    std::vector<uint16_t> mIndices;
    GpuName mGpu;
    int mGpuCapacity = 0;
    int mDirtyFirst = 0, mDirtyEnd = 0; // what the card does not have yet
};
}
