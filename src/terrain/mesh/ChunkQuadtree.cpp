#include "terrain/mesh/ChunkQuadtree.h"

#include <algorithm>
#include <bit>

namespace Dirt
{
ChunkQuadtree::ChunkQuadtree(const TerrainLayout& layout)
    : mColumns(layout.chunksX), mRows(layout.chunksY), mLeaves(size_t(mColumns) * mRows)
{
    const uint32_t side = std::bit_ceil(std::max(mColumns, mRows));
    mLeafDepth = std::countr_zero(side);
    const int x = int(mColumns / 2) - int(side / 2), y = int(mRows / 2) - int(side / 2);
    mRoot = MakeNode(layout, nullptr, {x, x + int(side) - 1, y, y + int(side) - 1});
}

std::unique_ptr<ChunkQuadtreeNode> ChunkQuadtree::MakeNode(const TerrainLayout& layout,
                                                           ChunkQuadtreeNode* parent,
                                                           const MathPrim::Rect2i& chunks)
{
    if (!chunks.Overlaps({0, int(mColumns) - 1, 0, int(mRows) - 1}))
    {
        return nullptr;
    }
    auto node = std::make_unique<ChunkQuadtreeNode>();
    node->parent = parent;
    node->depth = parent ? parent->depth + 1 : 0;
    node->chunks = chunks;
    const MathPrim::Rect2f rect = layout.RectToWorld(layout.GetRangeRect(chunks));
    node->bounds = {{rect.xmin, 0, rect.ymin}, {rect.xmax, 0, rect.ymax}};
    if (node->IsLeaf())
    {
        mLeaves[size_t(chunks.ymin) * mColumns + size_t(chunks.xmin)] = node.get();
        return node;
    }
    const int half = (chunks.xmax - chunks.xmin + 1) / 2;
    const MathPrim::Rect2i low{chunks.xmin, chunks.xmin + half - 1, chunks.ymin, chunks.ymin + half - 1};
    const MathPrim::Rect2i high{chunks.xmin + half, chunks.xmax, chunks.ymin + half, chunks.ymax};
    node->children[0] = MakeNode(layout, node.get(), {high.xmin, high.xmax, low.ymin, low.ymax});
    node->children[1] = MakeNode(layout, node.get(), high);
    node->children[2] = MakeNode(layout, node.get(), {low.xmin, low.xmax, high.ymin, high.ymax});
    node->children[3] = MakeNode(layout, node.get(), low);
    return node;
}

ChunkQuadtreeNode* ChunkQuadtree::FindLeaf(int column, int row)
{
    const bool isThere = uint32_t(column) < mColumns && uint32_t(row) < mRows;
    return isThere ? mLeaves[size_t(row) * mColumns + size_t(column)] : nullptr;
}

std::vector<ChunkQuadtreeNode*> ChunkQuadtree::GetNodes(int depth)
{
    std::vector<ChunkQuadtreeNode*> nodes{mRoot.get()};
    size_t levelStart = 0;
    for (int level = 0; level != depth && levelStart < nodes.size(); ++level)
    {
        const size_t levelEnd = nodes.size();
        for (size_t i = levelStart; i < levelEnd; ++i)
        {
            for (const auto& child : nodes[i]->children)
            {
                if (child)
                {
                    nodes.push_back(child.get());
                }
            }
        }
        levelStart = levelEnd;
    }
    if (depth >= 0)
    {
        nodes.erase(nodes.begin(), nodes.begin() + ptrdiff_t(levelStart));
    }
    return nodes;
}

void ChunkQuadtree::MarkDirty(int column, int row)
{
    for (ChunkQuadtreeNode* node = FindLeaf(column, row); node; node = node->parent)
    {
        node->dirty = true;
    }
}

void ChunkQuadtree::UpdateHeights()
{
    const std::vector<ChunkQuadtreeNode*> nodes = GetNodes();
    for (size_t i = nodes.size(); i-- > 0;)
    {
        ChunkQuadtreeNode& node = *nodes[i];
        if (node.IsLeaf())
        {
            continue;
        }
        const MathPrim::BoundingBox none = MathPrim::BoundingBox::Empty();
        node.bounds.min.y = none.min.y;
        node.bounds.max.y = none.max.y;
        for (const auto& child : node.children)
        {
            if (child)
            {
                node.bounds.min.y = std::min(node.bounds.min.y, child->bounds.min.y);
                node.bounds.max.y = std::max(node.bounds.max.y, child->bounds.max.y);
            }
        }
    }
}
}
