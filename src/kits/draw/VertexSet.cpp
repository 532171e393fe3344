/*
 * Stores interleaved vertices in system memory, laid out by a list that gives a type to each used
 * component. Create fixes the list and the stride, and the other calls work within them. Writes go
 * to the bytes and widen one dirty span of vertices. Capacity is what the bytes hold, while the
 * used count and the range only narrow what GetRange reports.
 */
#include "kits/draw/VertexSet.h"

namespace sp
{
void VertexSet::ComponentList::Set(VertexComponent component, DataType type)
{
    // A bad component or a type without a size is ignored, and the entry keeps what it had.
    if (component >= 0 && component < ComponentCount && DataType_GetSize(type) > 0)
    {
        mTypes[component] = int8_t(type);
    }
}

bool VertexSet::ComponentList::IsUsed(VertexComponent component) const
{
    return component >= 0 && component < ComponentCount && mTypes[component] >= 0;
}

DataType VertexSet::ComponentList::Get(VertexComponent component) const
{
    // An unused component also reads as TypeInt, so ask IsUsed to tell the two apart.
    return IsUsed(component) ? DataType(mTypes[component]) : TypeInt;
}

void VertexSet::ComponentList::Clear()
{
    // Unused is -1 because 0 is a type number of its own.
    std::fill(std::begin(mTypes), std::end(mTypes), int8_t(-1));
}

int Util_GetDataSize(DataType type)
{
    return DataType_GetSize(type);
}

// Adds the sizes of the used components in front, without gaps. With 12, 12 and 8 bytes the third
// starts at 24, and ComponentCount as the component gives the stride, 32.
int Util_CalcOffset(const VertexSet::ComponentList& list, VertexComponent component)
{
    int offset = 0;
    for (int i = 0; i < component && i < ComponentCount; ++i)
    {
        if (list.IsUsed(VertexComponent(i)))
        {
            offset += DataType_GetSize(list.Get(VertexComponent(i)));
        }
    }
    return offset;
}

VertexSet::VertexSet() : Object(KindVertexSet) {}

VertexSet::~VertexSet() = default;

bool VertexSet::Create(const ComponentList& list, int usage, int count)
{
    if (count < 0 || count > MaxCount)
    {
        return false;
    }
    mList = list;
    mUsage = usage;
    mStride = Util_CalcOffset(list, ComponentCount);
    mCapacity = mUsed = count;
    ResetRange();
    mBytes.assign(size_t(mStride) * size_t(count), 0);
    mGpu.Release();
    mGpuCapacity = 0;
    mDirtyFirst = 0;
    mDirtyEnd = count;
    mWasStreamed = false;
    static std::atomic<uint32_t> lastNumber = 0;
    // A new number for each Create, even with an equal list, so a layout remembered under the old
    // number cannot be mistaken for this one. The counter is atomic because it is shared by all
    // sets.
    mLayoutNumber = ++lastNumber;
    return true;
}

bool VertexSet::SetSizeNonDestructive(int count)
{
    if (count < 0 || count > MaxCount)
    {
        return false;
    }
    // Vertices in front keep their bytes and added ones are zero. The array may move, so pointers
    // from earlier locks must not be used again.
    mBytes.resize(size_t(mStride) * size_t(count));
    mCapacity = mUsed = count;
    MarkDirty(0, count);
    return true;
}

void VertexSet::SetVertexCount(int used)
{
    mUsed = std::clamp(used, 0, mCapacity);
}

void VertexSet::SetRange(int first, int count)
{
    // A negative count becomes 0, an empty range. Only ResetRange, or AlignRange from such a set,
    // gives the -1 that means all used vertices.
    mRangeFirst = std::max(first, 0);
    mRangeCount = std::max(count, 0);
}

void VertexSet::GetRange(int& first, int& count) const
{
    // Cut to the used count only when read, so the range may be set first: 10 and 50 with 40 used
    // vertices give 10 and 30.
    first = std::min(mRangeFirst, mUsed);
    count = mRangeCount < 0 ? mUsed - first : std::min(mRangeCount, mUsed - first);
}

void VertexSet::ResetRange()
{
    mRangeFirst = 0;
    mRangeCount = -1;
}

void VertexSet::AlignRange(const VertexSet& other)
{
    mRangeFirst = other.mRangeFirst;
    mRangeCount = other.mRangeCount;
}

int VertexSet::GetOffset(VertexComponent component) const
{
    return Util_CalcOffset(mList, component);
}

bool VertexSet::Contains(int first, int count) const
{
    // Checks against the capacity, not the used count, and subtracts so that first + count cannot
    // overflow.
    return first >= 0 && count >= 0 && first <= mCapacity && count <= mCapacity - first;
}

void VertexSet::MarkDirty(int first, int count)
{
    mWasStreamed = false;
    // An empty span is replaced. Otherwise it grows to cover both: 0 to 10 and 90 to 100 become 0
    // to 100.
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

void* VertexSet::LockArray(VertexComponent component, int mode, int& stride, int first, int count)
{
    if (!mList.IsUsed(component) || first < 0 || first > mCapacity)
    {
        return nullptr;
    }
    if (mode != LockRead)
    {
        // A count of 0xffff or more means up to the end. The span is marked now because
        // UnlockArray does nothing.
        MarkDirty(first, count >= 0xffff ? mCapacity - first : std::clamp(count, 0, mCapacity - first));
    }
    stride = mStride;
    // Points at the component inside the first vertex; the caller steps by stride to reach the
    // next.
    return mBytes.data() + size_t(first) * mStride + GetOffset(component);
}

void VertexSet::UnlockArray(VertexComponent, int) {}

void* VertexSet::Lock(int mode)
{
    if (mode != LockRead)
    {
        MarkDirty(0, mCapacity);
    }
    return mBytes.data();
}

void VertexSet::Unlock() {}

bool VertexSet::CopyBuffer(VertexSet& destination) const
{
    // Only the strides are compared, so equal strides with different components still copy. The
    // destination must have room for the used vertices, and its own used count stays.
    return destination.mStride == mStride && destination.CopyBuffer(mBytes.data(), mUsed * mStride);
}

bool VertexSet::CopyBuffer(const void* source, int bytes)
{
    if (bytes < 0 || size_t(bytes) > mBytes.size() || (bytes > 0 && !source))
    {
        return false;
    }
    if (bytes > 0)
    {
        std::memcpy(mBytes.data(), source, size_t(bytes));
        // Rounds up so that a partly written vertex counts: 40 bytes at a stride of 32 mark 2.
        // Bytes that fit into the array imply a stride above 0.
        MarkDirty(0, (bytes + mStride - 1) / mStride);
    }
    return true;
}

bool VertexSet::WriteArray(VertexComponent component, const void* data, int first, int count)
{
    if (!mList.IsUsed(component) || !Contains(first, count))
    {
        return false;
    }
    const size_t size = size_t(DataType_GetSize(mList.Get(component)));
    uint8_t* to = mBytes.data() + size_t(first) * mStride + GetOffset(component);
    for (int i = 0; i < count; ++i, to += mStride)
    {
        // The source is packed tightly, one value after another, while the target moves by whole
        // vertices and leaves the other components alone.
        std::memcpy(to, static_cast<const uint8_t*>(data) + size_t(i) * size, size);
    }
    MarkDirty(first, count);
    return true;
}

bool VertexSet::ReadArray(VertexComponent component, int first, int count, void* out) const
{
    if (!mList.IsUsed(component) || !Contains(first, count))
    {
        return false;
    }
    const size_t size = size_t(DataType_GetSize(mList.Get(component)));
    const uint8_t* from = mBytes.data() + size_t(first) * mStride + GetOffset(component);
    for (int i = 0; i < count; ++i, from += mStride)
    {
        // The reverse of WriteArray: gathers one component into a tight array. Vertices beyond the
        // used count can be read too.
        std::memcpy(static_cast<uint8_t*>(out) + size_t(i) * size, from, size);
    }
    return true;
}
}
