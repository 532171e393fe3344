#include "terrain/paint/FastRectPacker.h"

namespace Dirt::TT
{
void FastRectPacker::Reset(int width, int height)
{
    mNodes.assign(1, {0, 0, width, height});
}

std::optional<FastRectPacker::Place> FastRectPacker::Insert(int width, int height)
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
            return Place{node.x, node.y};
        }
        // the cut leaves the larger rest in one piece; the first part is taken next
        mNodes[size_t(at)].children = int(mNodes.size());
        if (node.height - height < node.width - width)
        {
            mNodes.push_back({node.x, node.y, width, node.height});
            mNodes.push_back({node.x + width, node.y, node.width - width, node.height});
        }
        else
        {
            mNodes.push_back({node.x, node.y, node.width, height});
            mNodes.push_back({node.x, node.y + height, node.width, node.height - height});
        }
        mOpen.push_back(int(mNodes.size()) - 2);
    }
    return std::nullopt;
}
}
