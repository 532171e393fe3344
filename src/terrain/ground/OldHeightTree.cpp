#include "terrain/ground/OldHeightTree.h"

#include <cmath>

#include "kits/calc/PatchTree.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/ground/HeightGrid.h"
#include "terrain/ground/TerrainLayout.h"

namespace Dirt
{
namespace
{
constexpr uint32_t TreeChunk = dbChannel("AABB");
constexpr size_t PatchSize = 4 + 1 + 8 + 36 + 1 + 16;

/// Children come before their parent.
void ReadPatch(Chunky& in, const TerrainLayout& layout, std::vector<PatchTree::Patch>& patches)
{
    PatchTree::Patch patch{};
    patch.centreX = int16_t(in.ReadU16());
    patch.centreZ = int16_t(in.ReadU16());
    patch.level = in.ReadU8();
    in.ReadF32();
    in.ReadF32();
    in.ReadArray(patch.heights, std::size(patch.heights));
    patch.splitEdges = in.ReadU8();
    for (const PatchTree::Patch*& child : patch.children)
    {
        const uint32_t index = in.ReadU32(); // from 1
        if (index > patches.size())
        {
            throw Chunky::Exception("a patch of ground contains a later one", Chunky::Exception::BadData);
        }
        child = index ? &patches[index - 1] : nullptr;
    }
    for (const float height : patch.heights)
    {
        if (!(std::abs(height) < 1e6f))
        {
            throw Chunky::Exception("heights beyond all measure", Chunky::Exception::BadData);
        }
    }
    const int shift = std::min(patch.level + 1, 31);
    const int reachX = int(layout.vertsX >> shift), reachZ = int(layout.vertsY >> shift);
    patch.bounds = layout.RectToWorld(
        {patch.centreX - reachX, patch.centreX + reachX, patch.centreZ - reachZ, patch.centreZ + reachZ});
    patches.push_back(patch);
}
}

void OldHeightTree::Load(Chunky& in, bool inFolder, const TerrainLayout& layout,
                         const MathPrim::Rect2i& chunk, HeightGrid& grid)
{
    std::vector<PatchTree::Patch> patches;
    if (inFolder)
    {
        in.ReadFolderChunk(TreeChunk, 2000);
        in.ReadDataChunk(DataChunkId, 2000);
        const uint32_t count = in.ReadCount(PatchSize);
        patches.reserve(count); // they point at each other
        for (uint32_t i = 0; i < count; ++i)
        {
            ReadPatch(in, layout, patches);
        }
        in.PopChunk();
        in.PopChunk();
    }
    else
    {
        patches.reserve(size_t(in.GetRemaining()) / PatchSize);
        while (in.ScanNextChunk(Chunky::DataChunk, TreeChunk))
        {
            in.ReadDataChunk(TreeChunk, 2000);
            ReadPatch(in, layout, patches);
            in.PopChunk();
        }
    }
    const HeightFieldLayout field{layout.vertsX, layout.vertsY, layout.spacing};
    for (int y = chunk.ymin; !patches.empty() && y <= chunk.ymax; ++y)
    {
        for (int x = chunk.xmin; x <= chunk.xmax; ++x)
        {
            float height;
            if (PatchTree::QueryHeight(&patches.back(), field, layout.VertexToWorld(x, y), height))
            {
                grid.SetHeightAt(x, y, height);
            }
        }
    }
}
}
