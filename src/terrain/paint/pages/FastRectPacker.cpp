#include "terrain/paint/pages/FastRectPacker.h"

namespace Dirt::TT
{
void FastRectPacker::Reset(int width, int height)
{
    mNodes.clear();
    mChecksum = {};
    AddNode({0, 0, width, height});
}

void FastRectPacker::AddNode(const Node& node)
{
    const int record[] = {node.x, node.y, node.width, node.height};
    mChecksum.Add(record, sizeof(record));
    mNodes.push_back(node);
}

std::optional<FastRectPacker::Place> FastRectPacker::Insert(int width, int height, const void* occupant)
{
    mOpen.assign(1, 0);
    while (!mOpen.empty())
    {
        const int at = mOpen.back();
        mOpen.pop_back();
        const Node node = mNodes[size_t(at)];
        if (node.children)
        {
            mOpen.push_back(node.children + 1);
            mOpen.push_back(node.children);
            continue;
        }
        if (node.isTaken || node.width < width || node.height < height)
        {
            continue;
        }
        if (node.width == width && node.height == height)
        {
            mNodes[size_t(at)].isTaken = true;
            mChecksum.Add(&at, sizeof(at));
            mChecksum.Add(&occupant, sizeof(occupant));
            return Place{node.x, node.y};
        }
        // the cut leaves the larger rest in one piece; the first part is taken next
        mNodes[size_t(at)].children = int(mNodes.size());
        if (node.height - height < node.width - width)
        {
            AddNode({node.x, node.y, width, node.height});
            AddNode({node.x + width, node.y, node.width - width, node.height});
        }
        else
        {
            AddNode({node.x, node.y, node.width, height});
            AddNode({node.x, node.y + height, node.width, node.height - height});
        }
        mOpen.push_back(int(mNodes.size()) - 2);
    }
    return std::nullopt;
}
}
