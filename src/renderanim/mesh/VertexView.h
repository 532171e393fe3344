#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"

namespace ra
{
/// One component of all vertices as an array, locked for as long as the view lives: for reading when T is
/// const, else for reading and writing. Empty when the set lacks the component or its elements are too small.
template<class T> class VertexView
{
public:
    VertexView(sp::VertexSet& set, sp::VertexComponent component) : mSet(set), mComponent(component)
    {
        const sp::VertexSet::ComponentList& list = set.GetComponentList();
        if (list.IsUsed(component) && size_t(sp::DataType_GetSize(list.Get(component))) >= sizeof(T))
        {
            const int mode = std::is_const_v<T> ? sp::LockRead : sp::LockReadWrite;
            mData =
                static_cast<unsigned char*>(set.LockArray(component, mode, mStride, 0, set.GetVertexCount()));
        }
    }
    ~VertexView()
    {
        if (mData)
        {
            mSet.UnlockArray(mComponent);
        }
    }
    VertexView(const VertexView&) = delete;
    VertexView& operator=(const VertexView&) = delete;

    explicit operator bool() const { return mData != nullptr; }
    uint32_t size() const { return mData ? uint32_t(mSet.GetVertexCount()) : 0; }
    T& operator[](size_t vertex) const { return *reinterpret_cast<T*>(mData + vertex * size_t(mStride)); }

private:
    sp::VertexSet& mSet;
    sp::VertexComponent mComponent;
    unsigned char* mData = nullptr;
    int mStride = 0;
};

/// The indices of the whole triangles of a set, locked for reading for as long as the view lives.
class TriangleView
{
public:
    explicit TriangleView(sp::IndexSet& set) : mSet(set), mData(set.Lock(sp::LockRead)) {}
    ~TriangleView()
    {
        if (mData)
        {
            mSet.Unlock();
        }
    }
    TriangleView(const TriangleView&) = delete;
    TriangleView& operator=(const TriangleView&) = delete;

    std::span<const uint16_t> GetIndices() const
    {
        return {mData, mData ? size_t(mSet.GetCount() / 3 * 3) : 0};
    }

private:
    sp::IndexSet& mSet;
    const uint16_t* mData;
};
}
