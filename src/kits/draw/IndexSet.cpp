#include "kits/draw/IndexSet.h"

namespace sp
{
IndexSet::IndexSet() : Object(KindIndexSet) {}

IndexSet::~IndexSet() = default;

bool IndexSet::Create(int usage, int count)
{
    if (count < 0 || count > MaxCount)
    {
        return false;
    }
    mUsage = usage;
    mPrimitive = DrawTriangles;
    mIndices.assign(size_t(count), 0);
    mCount = count;
    ResetRange();
    MarkDirty(0, count);
    return true;
}

bool IndexSet::SetCount(int count)
{
    if (count < 0 || count > MaxCount)
    {
        return false;
    }
    if (size_t(count) > mIndices.size())
    {
        mIndices.resize(size_t(count));
    }
    mCount = count;
    return true;
}

void IndexSet::SetRange(int first, int count)
{
    mRangeFirst = std::max(first, 0);
    mRangeCount = std::max(count, 0);
}

void IndexSet::GetRange(int& first, int& count) const
{
    first = std::min(mRangeFirst, mCount);
    count = mRangeCount < 0 ? mCount - first : std::min(mRangeCount, mCount - first);
}

void IndexSet::ResetRange()
{
    mRangeFirst = 0;
    mRangeCount = -1;
}

bool IndexSet::Contains(int first, int count) const
{
    return first >= 0 && count >= 0 && first <= mCount && count <= mCount - first;
}

void IndexSet::MarkDirty(int first, int count)
{
    if (mDirtyEnd <= mDirtyFirst)
    {
        mDirtyFirst = first;
        mDirtyEnd = first + count;
    }
    else
    {
        mDirtyFirst = std::min(mDirtyFirst, first);
        mDirtyEnd = std::max(mDirtyEnd, first + count);
    }
}

uint16_t* IndexSet::Lock(int mode, int first, int count)
{
    const int wanted = count < 0 ? mCount - first : count;
    if (!Contains(first, wanted))
    {
        return nullptr;
    }
    if (mode != LockRead)
    {
        MarkDirty(first, wanted);
    }
    return mIndices.data() + first;
}

void IndexSet::Unlock() {}

bool IndexSet::SetIndecies(int first, int count, const uint16_t* indices)
{
    if (!Contains(first, count))
    {
        return false;
    }
    std::copy_n(indices, count, mIndices.begin() + first);
    MarkDirty(first, count);
    return true;
}

bool IndexSet::GetIndecies(int first, int count, uint16_t* indices) const
{
    if (!Contains(first, count))
    {
        return false;
    }
    std::copy_n(mIndices.begin() + first, count, indices);
    return true;
}
}
