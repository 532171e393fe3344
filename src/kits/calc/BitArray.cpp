#include "kits/calc/BitArray.h"

#include <algorithm>
#include <utility>

BitArray::BitArray(uint32_t size)
{
    Resize(size);
}

BitArray::BitArray(const BitArray& other)
{
    *this = other;
}

BitArray::BitArray(BitArray&& other) noexcept
{
    *this = std::move(other);
}

BitArray& BitArray::operator=(const BitArray& other)
{
    if (this != &other)
    {
        Resize(0);
        Reserve(other.mCapacity);
        std::copy_n(other.Words(), other.UsedWords(), Words());
        mSize = other.mSize;
    }
    return *this;
}

BitArray& BitArray::operator=(BitArray&& other) noexcept
{
    if (this != &other)
    {
        mInline = std::exchange(other.mInline, 0);
        mHeap = std::move(other.mHeap);
        mSize = std::exchange(other.mSize, 0);
        mCapacity = std::exchange(other.mCapacity, 0);
    }
    return *this;
}

void BitArray::Set(uint32_t index, bool value)
{
    if (index < mSize)
    {
        BitRef(Words()[index / 32], index).Set(value);
    }
}

void BitArray::UniteWith(const BitArray& other)
{
    const uint32_t size = std::min(mSize, other.mSize), whole = size / 32;
    for (uint32_t i = 0; i < whole; ++i)
    {
        Words()[i] |= other.Words()[i];
    }
    if (size % 32 != 0)
    {
        Words()[whole] |= other.Words()[whole] & ((1u << size % 32) - 1);
    }
}

void BitArray::IntersectWith(const BitArray& other)
{
    for (uint32_t i = 0; i < UsedWords(); ++i)
    {
        Words()[i] &= i < other.UsedWords() ? other.Words()[i] : 0;
    }
}

void BitArray::Reserve(uint32_t size)
{
    if (size <= mCapacity)
    {
        return;
    }
    const uint32_t words = size / 32 + (size % 32 != 0);
    if (words > 1)
    {
        auto heap = std::make_unique<uint32_t[]>(words);
        std::copy_n(Words(), UsedWords(), heap.get());
        mHeap = std::move(heap);
    }
    // the highest sizes have no multiple of 32 above them
    mCapacity = std::max(size, words * 32);
}

void BitArray::Resize(uint32_t size, bool fill)
{
    if (size < mSize)
    {
        FillRange(size, mSize, false);
        mSize = size;
        return;
    }
    Reserve(size);
    const uint32_t before = std::exchange(mSize, size);
    FillRange(before, size, fill);
}

void BitArray::SetRange(uint32_t first, uint32_t last, bool value)
{
    if (first >= last)
    {
        return;
    }
    if (last > mSize)
    {
        Resize(last, value);
    }
    FillRange(first, last, value);
}

void BitArray::FillRange(uint32_t first, uint32_t last, bool value)
{
    uint32_t* words = Words();
    const auto fill = [value](uint32_t& word, uint32_t mask) { word = value ? word | mask : word & ~mask; };
    if (first == last)
    {
        return;
    }
    const uint32_t fromFirst = ~0u << first % 32;
    const uint32_t belowLast = (1u << last % 32) - 1;
    if (first / 32 == last / 32)
    {
        fill(words[first / 32], fromFirst & belowLast);
        return;
    }
    fill(words[first / 32], fromFirst);
    std::fill(words + first / 32 + 1, words + last / 32, value ? ~0u : 0);
    if (last % 32 != 0)
    {
        fill(words[last / 32], belowLast);
    }
}

bool BitArray::Equals(const BitArray& other) const
{
    return mSize == other.mSize && std::equal(Words(), Words() + UsedWords(), other.Words());
}

bool BitArray::Intersects(const BitArray& other) const
{
    if (mSize != other.mSize)
    {
        return false;
    }
    for (uint32_t i = 0; i < UsedWords(); ++i)
    {
        if (Words()[i] & other.Words()[i])
        {
            return true;
        }
    }
    return false;
}

bool BitArray::Any() const
{
    return std::any_of(Words(), Words() + UsedWords(), [](uint32_t word) { return word != 0; });
}

void BitArray::Reset()
{
    *this = BitArray();
}
