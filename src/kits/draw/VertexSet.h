#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "kits/draw/Object.h"
#include "kits/draw/Types.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// Vertices of one layout, kept in system memory and sent to the card at the next draw.
///
/// The layout is written into files and never changes: components in ascending order, each right behind
/// the one before; the stride is the sum of the sizes.
class VertexSet : public Object
{
public:
    static constexpr int MaxCount = 1 << 20;

    class ComponentList
    {
    public:
        ComponentList() { Clear(); }
        void Add(VertexComponent component, DataType type) { Set(component, type); }
        void Set(VertexComponent, DataType);
        bool IsUsed(VertexComponent) const;
        DataType Get(VertexComponent) const;
        void Clear();
        bool operator==(const ComponentList&) const = default;

    private:
        int8_t mTypes[ComponentCount]; // -1: absent
    };

    VertexSet();
    ~VertexSet() override;

    /// False, and nothing changes, for a count below 0 or above MaxCount.
    bool Create(const ComponentList&, int usage, int count);
    bool Initialise(const ComponentList& list, int count) { return Create(list, UsageStatic, count); }

    /// The vertices that fit stay.
    bool SetSizeNonDestructive(int count);
    int GetVertexCount() const { return mUsed; }
    /// How many of the vertices count; at most the capacity. Memory and locks stay.
    void SetVertexCount(int used);
    int GetCapacity() const { return mCapacity; }

    /// The part that is drawn; all of it at first.
    void SetRange(int first, int count);
    void GetRange(int& first, int& count) const;
    void ResetRange();
    /// Takes over the range of the set that is drawn together with this one.
    void AlignRange(const VertexSet& other);

    int GetByteStride() const { return mStride; }
    int GetOffset(VertexComponent) const;
    const ComponentList& GetComponentList() const { return mList; }

    /// The first element, or null when the set has no such component or the range lies outside. The next
    /// one is `stride` bytes on. Locks of several components nest.
    void* LockArray(VertexComponent, int mode, int& stride, int first = 0, int count = 0xffff);
    void UnlockArray(VertexComponent, int validVertices = -1);
    void* Lock(int mode);
    void Unlock();

    /// Both sets need the same stride.
    bool CopyBuffer(VertexSet& destination) const;
    bool CopyBuffer(const void* source, int bytes);

    /// Elements without gaps. False outside the set.
    bool WriteArray(VertexComponent, const void*, int first, int count);
    bool ReadArray(VertexComponent, int first, int count, void* out) const;
    bool ReadArray(VertexComponent component, void* out, int first, int count) const
    {
        return ReadArray(component, first, count, out);
    }

private:
    friend class Renderer;

    bool Contains(int first, int count) const;
    void MarkDirty(int first, int count);

    ComponentList mList;
    uint32_t mLayoutNumber = 0; // another one after each Create
    int mUsage = UsageStatic;
    int mStride = 0, mCapacity = 0, mUsed = 0;
    int mRangeFirst = 0, mRangeCount = -1; // -1: to the end
    std::vector<uint8_t> mBytes;
    GpuName mGpu;
    int mGpuCapacity = 0;               // vertices
    int mDirtyFirst = 0, mDirtyEnd = 0; // what the card does not have yet
    bool mWasStreamed = false;          // drawn from a copy since the last change
};

int Util_CalcOffset(const VertexSet::ComponentList&, VertexComponent);
int Util_GetDataSize(DataType);
}
