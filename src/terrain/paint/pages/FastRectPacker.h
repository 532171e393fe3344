#pragma once

#include <optional>
#include <vector>

#include "kits/calc/Hash.h"

namespace Dirt::TT
{
/// Places rectangles on a page, which it cuts in two for each of them. The larger ones should come first.
class FastRectPacker
{
public:
    struct Place
    {
        int x, y;
    };

    void Reset(int width, int height);

    /// Nothing is taken when the answer is empty.
    std::optional<Place> Insert(int width, int height, const void* occupant);

    /// Of all that happened since Reset: differs when a rectangle lies elsewhere or has another occupant.
    uint32_t GetChecksum() const { return mChecksum.crc; }

private:
    struct Node
    {
        int x, y, width, height;
        bool isTaken = false;
        int children = 0; // the first of two that follow each other; 0: none
    };

    void AddNode(const Node& node);

    Crc32State mChecksum;
    std::vector<Node> mNodes; // the root first
    std::vector<int> mOpen;   // while searching
};
}
