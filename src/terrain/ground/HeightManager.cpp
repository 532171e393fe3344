#include "terrain/ground/HeightManager.h"

#include "kits/calc/Vector.h"

namespace Dirt
{
HeightManager::HeightManager(const TerrainLayout& layout, const ChunkHeightBounds& bounds)
    : grid(layout.vertsX, layout.vertsY, layout.spacing), water(layout), mLayout(layout), mBounds(bounds)
{}

bool HeightManager::FindSlope(float x, float z, Slope& slope) const
{
    const int cellsX = int(grid.GetWidth()) - 1, cellsY = int(grid.GetHeight()) - 1;
    const float spacing = grid.GetSpacing();
    const float sizeX = float(cellsX) * spacing, sizeZ = float(cellsY) * spacing;
    const float fromLeft = x + sizeX / 2, fromTop = z + sizeZ / 2;
    if (!(fromLeft >= 0 && fromTop >= 0 && fromLeft <= sizeX && fromTop <= sizeZ))
    {
        return false;
    }
    const int column = int(float(cellsX) * fromLeft / sizeX), row = int(float(cellsY) * fromTop / sizeZ);
    if (column >= cellsX || row >= cellsY)
    {
        return false; // the far border belongs to no cell
    }
    slope.x = x - (float(column) * spacing - sizeX / 2);
    slope.z = z - (float(row) * spacing - sizeZ / 2);
    slope.spacing = spacing;
    slope.low = grid.GetHeightAt(column, row);
    const float high = grid.GetHeightAt(column + 1, row + 1);
    if (slope.z >= slope.x)
    {
        const float side = grid.GetHeightAt(column, row + 1);
        slope.riseX = high - side;
        slope.riseZ = side - slope.low;
    }
    else
    {
        const float side = grid.GetHeightAt(column + 1, row);
        slope.riseX = side - slope.low;
        slope.riseZ = high - side;
    }
    return true;
}

float HeightManager::GetHeight(float x, float z) const
{
    Slope slope;
    return FindSlope(x, z, slope) ? slope.GetHeight() : 0;
}

float HeightManager::GetHeightNormal(float x, float z, Math::Vector3f& normal) const
{
    Slope slope;
    if (!FindSlope(x, z, slope))
    {
        normal = {0, 1, 0};
        return 0;
    }
    normal = Math::Normalize(Math::Vector3f{-slope.riseX, slope.spacing, -slope.riseZ});
    return slope.GetHeight();
}

float HeightManager::GetWaterHeight(float x, float z) const
{
    int column, row;
    return mLayout.PointToCell(x, z, column, row) ? water.GetHeightAt(column, row) : 0;
}

bool HeightManager::IsAbove(const Math::Vector3f& point) const
{
    Slope slope;
    return FindSlope(point.x, point.z, slope) && slope.GetHeight() < point.y;
}
}
