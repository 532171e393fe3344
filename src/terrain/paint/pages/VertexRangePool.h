#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "kits/draw/VertexSet.h"

namespace Dirt::TT
{
/// Hands out ranges of a few large vertex sets, so that each piece keeps its vertices in place until it
/// changes. Without a device the ranges are there, but no vertex sets.
class VertexRangePool
{
public:
    static constexpr int Capacity = 64000; // vertices of a block: they take 16-bit indices

    /// Each block has one vertex set for each declaration.
    void Init(std::vector<sp::VertexSet::ComponentList> declarations);

    /// The index of a new range; indices are not used again. -1 for a count below 1 or above Capacity.
    int Allocate(int count);

    // False or null for an index that names no range.
    bool Free(int range);
    bool GetRange(int range, int& first, int& count) const;
    sp::VertexSet* GetVertexSet(int range, size_t declaration) const;

private:
    struct Range
    {
        int first, count;
    };
    struct Block
    {
        std::vector<std::unique_ptr<sp::VertexSet>> sets;
        std::vector<Range> free; // never merged: users ask for the same sizes again
    };
    struct Allocation
    {
        size_t block;
        Range range;
    };

    void AddBlock();

    std::vector<sp::VertexSet::ComponentList> mDeclarations;
    std::vector<Block> mBlocks;
    std::unordered_map<int, Allocation> mRanges;
    int mNextIndex = 0;
};
}
