#include "terrain/paint/pages/VertexRangePool.h"

#include <climits>

#include "kits/draw/Device.h"

namespace Dirt::TT
{
void VertexRangePool::Init(std::vector<sp::VertexSet::ComponentList> declarations)
{
    *this = {};
    mDeclarations = std::move(declarations);
    AddBlock();
}

void VertexRangePool::AddBlock()
{
    Block& block = mBlocks.emplace_back();
    block.free.push_back({0, Capacity});
    sp::Device* device = sp::Device::Instance();
    for (size_t i = 0; device && i < mDeclarations.size(); ++i)
    {
        sp::VertexSet& set = *block.sets.emplace_back(device->CreateVertexSet());
        set.SetName("Terrain vertex pool");
        set.Create(mDeclarations[i], sp::UsageStatic, Capacity);
    }
}

int VertexRangePool::Allocate(int count)
{
    if (count < 1 || count > Capacity)
    {
        return -1;
    }
    size_t bestBlock = mBlocks.size(), bestRange = 0;
    int leastRest = INT_MAX;
    for (size_t block = 0; block < mBlocks.size(); ++block)
    {
        for (size_t i = 0; i < mBlocks[block].free.size() && leastRest > 0; ++i)
        {
            const int rest = mBlocks[block].free[i].count - count;
            if (rest >= 0 && rest < leastRest)
            {
                leastRest = rest;
                bestBlock = block;
                bestRange = i;
            }
        }
    }
    if (bestBlock == mBlocks.size())
    {
        AddBlock();
    }
    std::vector<Range>& free = mBlocks[bestBlock].free;
    Range& source = free[bestRange];
    mRanges[mNextIndex] = {bestBlock, {source.first, count}};
    source = {source.first + count, source.count - count};
    if (source.count == 0)
    {
        free.erase(free.begin() + ptrdiff_t(bestRange));
    }
    return mNextIndex++;
}

bool VertexRangePool::Free(int range)
{
    const auto found = mRanges.find(range);
    if (found == mRanges.end())
    {
        return false;
    }
    mBlocks[found->second.block].free.push_back(found->second.range);
    mRanges.erase(found);
    return true;
}

bool VertexRangePool::GetRange(int range, int& first, int& count) const
{
    const auto found = mRanges.find(range);
    if (found == mRanges.end())
    {
        return false;
    }
    first = found->second.range.first;
    count = found->second.range.count;
    return true;
}

sp::VertexSet* VertexRangePool::GetVertexSet(int range, size_t declaration) const
{
    const auto found = mRanges.find(range);
    if (found == mRanges.end())
    {
        return nullptr;
    }
    const auto& sets = mBlocks[found->second.block].sets;
    return declaration < sets.size() ? sets[declaration].get() : nullptr;
}
}
