#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

enum class ArrayGrowth
{
    PowerOfTwo,
    Exact
};

/// A growable array of plain values. The first N live in the object itself.
template<class T, uint32_t N, ArrayGrowth Growth = ArrayGrowth::PowerOfTwo> class SmallArray
{
    static_assert(std::is_trivially_copyable_v<T> && N > 0);

public:
    SmallArray() = default;
    SmallArray(const SmallArray& other) { *this = other; }
    SmallArray& operator=(const SmallArray& other);
    ~SmallArray() = default;

    uint32_t GetSize() const { return mSize; }
    uint32_t GetCapacity() const { return mCapacity; }
    bool IsEmpty() const { return mSize == 0; }

    T* begin() { return mHeap ? mHeap.get() : mInline; }
    T* end() { return begin() + mSize; }
    const T* begin() const { return mHeap ? mHeap.get() : mInline; }
    const T* end() const { return begin() + mSize; }
    T& operator[](uint32_t index) { return begin()[index]; }
    const T& operator[](uint32_t index) const { return begin()[index]; }

    /// Before the position, which lies between begin and end. The result is where the value now stands.
    T* Insert(const T* position, T value);
    void PushBack(T value) { Insert(end(), value); }

    /// Makes room; never shrinks.
    void Reserve(uint32_t count);

    /// New elements take the given value.
    void Resize(uint32_t count, T fill = T());

    void Clear() { mSize = 0; }

private:
    std::unique_ptr<T[]> mHeap;
    uint32_t mSize = 0;
    uint32_t mCapacity = N;
    T mInline[N];
};

template<class T, uint32_t N, ArrayGrowth Growth>
SmallArray<T, N, Growth>& SmallArray<T, N, Growth>::operator=(const SmallArray& other)
{
    if (this != &other)
    {
        Clear();
        Reserve(other.mSize);
        std::copy(other.begin(), other.end(), begin());
        mSize = other.mSize;
    }
    return *this;
}

template<class T, uint32_t N, ArrayGrowth Growth>
T* SmallArray<T, N, Growth>::Insert(const T* position, T value)
{
    const ptrdiff_t index = position - begin();
    Reserve(mSize + 1);
    T* const place = begin() + index;
    std::copy_backward(place, end(), end() + 1);
    *place = value;
    ++mSize;
    return place;
}

template<class T, uint32_t N, ArrayGrowth Growth> void SmallArray<T, N, Growth>::Reserve(uint32_t count)
{
    if (count <= mCapacity)
    {
        return;
    }
    const uint32_t capacity =
        Growth == ArrayGrowth::Exact || count > 0x80000000u ? count : std::bit_ceil(count);
    std::unique_ptr<T[]> heap(new T[capacity]);
    std::copy(begin(), end(), heap.get());
    mHeap = std::move(heap);
    mCapacity = capacity;
}

template<class T, uint32_t N, ArrayGrowth Growth>
void SmallArray<T, N, Growth>::Resize(uint32_t count, T fill)
{
    Reserve(count);
    if (count > mSize)
    {
        std::fill(end(), begin() + count, fill);
    }
    mSize = count;
}
