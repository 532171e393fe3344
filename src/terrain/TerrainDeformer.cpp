#include "terrain/TerrainDeformer.h"

#include <algorithm>

#include "terrain/TerrainParts.h"
#include "terrain/WaterDepths.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/TerrainLitterManager.h"

namespace Dirt
{
bool TerrainDeformer::IsNearWater(const MathPrim::Rect2i& vertices) const
{
    const HeightManager& heights = *mParts.heightManager;
    for (int y = std::max(vertices.ymin, 0); y <= std::min(vertices.ymax, int(mParts.layout.vertsY) - 1); ++y)
    {
        for (int x = std::max(vertices.xmin, 0); x <= std::min(vertices.xmax, int(mParts.layout.vertsX) - 1);
             ++x)
        {
            const float water = heights.water.GetHeightAt(x, y);
            if (water > 0 && water - heights.grid.GetHeightAt(x, y) > WaterDepths::Highest)
            {
                return true;
            }
        }
    }
    return false;
}

void TerrainDeformer::Follow(const float rect[4])
{
    MathPrim::Rect2i cells;
    mParts.layout.PointToCell(rect[0], rect[2], cells.xmin, cells.ymin);
    mParts.layout.PointToCell(rect[1], rect[3], cells.xmax, cells.ymax);
    // a vertex tilts the cells on both its sides, and the ends are not included
    cells = {cells.xmin - 1, cells.xmax + 2, cells.ymin - 1, cells.ymax + 2};
    if (mParts.litterManager)
    {
        mParts.litterManager->Regenerate(cells);
    }
    if (mParts.grassManager)
    {
        mParts.grassManager->OnTerrainDeformed({rect[0], rect[1], rect[2], rect[3]});
    }
    if (IsNearWater(cells))
    {
        mOnNearWater(cells);
    }
}
}
