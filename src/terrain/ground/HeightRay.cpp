#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Vector.h"
#include "terrain/ground/HeightManager.h"

// Rays walk over the chunks, and over the cells of those whose heights they pass.

namespace Dirt
{
namespace
{
constexpr float Margin = 0.01f; // triangles are a little larger than their cells: no ray slips between them
constexpr float Vertical = 0.0001f;

struct HeightRange
{
    bool Meets(float min, float max) const { return max >= low && min <= high; }

    float low, high;
};

/// Square cells around the origin, as a ray sees them.
struct CellGrid
{
    int columns, rows;
    float size; // of a cell

    float GetHalfX() const { return float(columns) * size / 2; }
    float GetHalfZ() const { return float(rows) * size / 2; }
};

/// The steps from border to border along one axis.
struct Stepper
{
    Stepper(float place, float direction, int cell, float half, float size)
    {
        if (direction != 0)
        {
            step = direction > 0 ? 1 : -1;
            const float border = float(cell + (direction > 0 ? 1 : 0)) * size - half;
            next = (border - place) / direction;
            distance = size / std::abs(direction);
        }
    }

    int step = 0;
    float next = FLT_MAX, distance = FLT_MAX; // to the next border, and from one to the next
};

/// How far the ray goes until it is above the grid; negative when it never is.
float FindEntry(const CellGrid& grid, const MathPrim::Rayf& ray, const Math::Vector2f& direction)
{
    float first = 0, last = FLT_MAX;
    for (const auto& [place, way, reach] : {std::array{ray.origin.x, direction.x, grid.GetHalfX()},
                                            std::array{ray.origin.z, direction.y, grid.GetHalfZ()}})
    {
        if (way == 0)
        {
            if (!(std::abs(place) <= reach + Margin)) // rounding must not let it fall between two grids
            {
                return -1;
            }
            continue;
        }
        const float a = (-reach - place) / way, b = (reach - place) / way;
        first = std::max(first, std::min(a, b));
        last = std::min(last, std::max(a, b));
    }
    return first <= last ? first : -1;
}

/// Visits the cells below the ray in its order, each with the heights that the ray has above it, until a
/// visit answers true.
template<class Visitor> bool GridWalk(const CellGrid& grid, const MathPrim::Rayf& ray, const Visitor& visit)
{
    const float length = Math::Length(Math::Vector2f{ray.direction.x, ray.direction.z});
    const bool isVertical = length <= Vertical;
    const Math::Vector2f direction = isVertical
                                         ? Math::Vector2f{0, 0}
                                         : Math::Vector2f{ray.direction.x / length, ray.direction.z / length};
    const float entry = FindEntry(grid, ray, direction);
    if (!(entry >= 0))
    {
        return false;
    }
    const float x = ray.origin.x + direction.x * entry, z = ray.origin.z + direction.y * entry;
    if (!(std::abs(x) <= grid.GetHalfX() + grid.size && std::abs(z) <= grid.GetHalfZ() + grid.size))
    {
        return false; // from so far away, or so undefined, that nothing can be said
    }
    int column = std::clamp(int((x + grid.GetHalfX()) / grid.size), 0, grid.columns - 1);
    int row = std::clamp(int((z + grid.GetHalfZ()) / grid.size), 0, grid.rows - 1);
    if (isVertical)
    {
        return visit(column, row, HeightRange{-FLT_MAX, FLT_MAX});
    }

    const float slope = ray.direction.y / length, start = ray.origin.y + entry * slope;
    const float wide = std::max(std::abs(direction.x), std::abs(direction.y));
    const float ratio = std::min(std::abs(direction.x), std::abs(direction.y)) / wide;
    // over the longest way through a cell
    const float rise = grid.size * std::sqrt(1 + ratio * ratio) * slope;
    Stepper alongX(x, direction.x, column, grid.GetHalfX(), grid.size);
    Stepper alongZ(z, direction.y, row, grid.GetHalfZ(), grid.size);
    float crossed = 0;
    while (column >= 0 && row >= 0 && column < grid.columns && row < grid.rows)
    {
        const float height = start + crossed * slope;
        if (visit(column, row, HeightRange{std::min(height, height + rise), std::max(height, height + rise)}))
        {
            return true;
        }
        const bool isX = alongZ.next > alongX.next;
        Stepper& stepper = isX ? alongX : alongZ;
        (isX ? column : row) += stepper.step;
        crossed = stepper.next;
        stepper.next += stepper.distance;
    }
    return false;
}

/// Only from above.
bool HitTriangle(const MathPrim::Rayf& ray, const Math::Vector3f& a, const Math::Vector3f& b,
                 const Math::Vector3f& c, HeightManager::Hit& hit)
{
    const Math::Vector3f toB = b - a, toC = c - a, normal = Math::Cross(toB, toC);
    const Math::Vector3f across = Math::Cross(ray.direction, toC);
    const float determinant = Math::Dot(toB, across);
    if (Math::Dot(ray.direction, normal) >= 0 || std::abs(determinant) <= 1e-6f)
    {
        return false;
    }
    const Math::Vector3f fromA = ray.origin - a, turned = Math::Cross(fromA, toB);
    const float u = Math::Dot(fromA, across) / determinant;
    const float v = Math::Dot(ray.direction, turned) / determinant;
    const float t = Math::Dot(toC, turned) / determinant;
    if (!(u >= 0 && v >= 0 && u + v <= 1 && t >= 0))
    {
        return false;
    }
    hit.point = ray.origin + ray.direction * t;
    hit.normal = Math::Normalize(normal);
    return true;
}

/// The surface over one chunk. The heights come from the grid's vertices from (x0, y0) on; the ray is given
/// from the middle of the chunk.
bool HitSurface(const HeightGrid& heights, int x0, int y0, int cells, const MathPrim::Rayf& ray,
                HeightManager::Hit& hit)
{
    const CellGrid grid{cells, cells, heights.GetSpacing()};
    return GridWalk(grid, ray, [&](int column, int row, const HeightRange& range) {
        const float corners[4] = {heights.GetHeightAt(x0 + column, y0 + row),
                                  heights.GetHeightAt(x0 + column, y0 + row + 1),
                                  heights.GetHeightAt(x0 + column + 1, y0 + row + 1),
                                  heights.GetHeightAt(x0 + column + 1, y0 + row)};
        if (!range.Meets(*std::min_element(corners, corners + 4), *std::max_element(corners, corners + 4)))
        {
            return false;
        }
        const float left = float(column) * grid.size - grid.GetHalfX() - Margin;
        const float top = float(row) * grid.size - grid.GetHalfZ() - Margin;
        const float right = left + grid.size + 2 * Margin, bottom = top + grid.size + 2 * Margin;
        const Math::Vector3f low{left, corners[0], top}, high{right, corners[2], bottom};
        return HitTriangle(ray, low, {left, corners[1], bottom}, high, hit) ||
               HitTriangle(ray, low, high, {right, corners[3], top}, hit);
    });
}
}

HeightManager::Hit HeightManager::IntersectRayFrom(const MathPrim::Rayf& ray, bool withWater) const
{
    const int cells = mLayout.GetChunkCells();
    const CellGrid chunks{int(mLayout.chunksX), int(mLayout.chunksY), mLayout.spacing * float(cells)};
    // the chunks may leave a strip of the ground free at its far borders
    const Math::Vector2f corner = mLayout.VertexToWorld(0, 0);
    const Math::Vector3f middle{corner.x + chunks.GetHalfX(), 0, corner.y + chunks.GetHalfZ()};

    Hit hit;
    GridWalk(
        chunks, {ray.origin - middle, ray.direction}, [&](int column, int row, const HeightRange& range) {
            const ChunkHeightBounds::Chunk* bounds = mBounds.Find(column, row);
            const HeightGrid* surface = withWater ? water.Find(column, row) : nullptr;
            if (!bounds || !(range.Meets(bounds->ground.min, bounds->ground.max) ||
                             (surface && range.Meets(bounds->water.min, bounds->water.max))))
            {
                return false;
            }
            const Math::Vector3f centre{middle.x + (float(column) + 0.5f) * chunks.size - chunks.GetHalfX(),
                                        0, middle.z + (float(row) + 0.5f) * chunks.size - chunks.GetHalfZ()};
            const MathPrim::Rayf local{ray.origin - centre, ray.direction};
            Hit onGround, onWater;
            if (HitSurface(grid, column * cells, row * cells, cells, local, onGround))
            {
                onGround.surface = Ground;
            }
            if (surface && HitSurface(*surface, 0, 0, cells, local, onWater))
            {
                onWater.surface = Water;
            }
            const bool isWater = onWater.surface && (!onGround.surface ||
                                                     Math::LengthSquared(onWater.point - local.origin) <
                                                         Math::LengthSquared(onGround.point - local.origin));
            hit = isWater ? onWater : onGround;
            hit.point += centre;
            return hit.surface != Nothing;
        });
    const bool isOnMap = std::abs(hit.point.x) <= mLayout.GetWorldSizeX() / 2 &&
                         std::abs(hit.point.z) <= mLayout.GetWorldSizeZ() / 2;
    return hit.surface && isOnMap ? hit : Hit{};
}
}
