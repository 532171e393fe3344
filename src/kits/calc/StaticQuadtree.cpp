#include "kits/calc/StaticQuadtree.h"

#include "kits/calc/Camera.h"
#include "kits/calc/Geometry.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>

using MathPrim::BoundingBox;

namespace MathCollision
{
Proxy::Proxy(uintptr_t user) : mUser(user)
{
    Proxy::SetBounds({{-1, -1, -1}, {1, 2, 3}});
}

Proxy::~Proxy() = default;

void Proxy::SetBounds(const BoundingBox& box)
{
    mBox = box;
}

namespace Internal
{
namespace
{
/// 1024 cells: finer grids cost more memory than they save time.
constexpr int MaxLevels = 10;

struct PlanesTest
{
    const MathPrim::Planef* planes;
    uint32_t count;

    bool operator()(const BoundingBox& box, bool& inside) const
    {
        return MathPrim::Frustum::IntersectsBoxInside(planes, count, box, inside);
    }
};

struct RayTest
{
    const MathPrim::Rayf& ray;

    bool operator()(const BoundingBox& box, bool&) const
    {
        Math::Vector3f hit;
        return MathPrim::IntersectRayAabb(box.min, box.max, ray, hit);
    }
};
}

/// What queries read of it lies in one line of the cache.
class alignas(64) StaticQuadtree::Item : public Proxy
{
public:
    Item(StaticQuadtree& owner, uintptr_t user) : Proxy(user), tree(&owner) {}

    ~Item() override
    {
        if (tree)
        {
            tree->Unfile(*this);
            --tree->mStatistics.proxies;
        }
    }

    void SetBounds(const BoundingBox& box) override
    {
        Proxy::SetBounds(box);
        if (tree)
        {
            tree->File(*this);
        }
    }

    Item* next = nullptr;
    Cell* cell = nullptr;
    Item* previous = nullptr;
    StaticQuadtree* tree; // null once the tree is gone
};

StaticQuadtree::Axis::Axis(float wantedExtent, float cellSize) : extent(wantedExtent > 0 ? wantedExtent : 1)
{
    while (levels < MaxLevels && float(cells) < std::trunc(extent / cellSize))
    {
        ++levels;
        cells *= 2;
    }
    cellsPerUnit = float(cells) / extent;
    reachMax = extent / 2;
    reachMin = -reachMax;
}

int StaticQuadtree::Axis::CellAt(float coordinate) const
{
    const float cell = (coordinate + extent / 2) * cellsPerUnit;
    return cell >= 0 ? int(std::min(cell, float(cells))) : -1;
}

StaticQuadtree::StaticQuadtree(float extentX, float extentZ, float cellSize)
    : mX(extentX, cellSize), mZ(extentZ, cellSize), mOverflow{nullptr, FLT_MAX, -FLT_MAX}
{
    mLevels.resize(size_t(std::max(mX.levels, mZ.levels)) + 1);
    for (int level = 0; level < int(mLevels.size()); ++level)
    {
        const int cells = CellsAcross(mX, level) * CellsAcross(mZ, level);
        mLevels[level].assign(cells, mOverflow);
        mStatistics.cells += cells;
    }
}

StaticQuadtree::~StaticQuadtree()
{
    const auto leave = [](Cell& cell) {
        for (Item* item = cell.first; item; item = item->next)
        {
            item->tree = nullptr;
        }
    };
    leave(mOverflow);
    for (auto& level : mLevels)
    {
        std::for_each(level.begin(), level.end(), leave);
    }
}

int StaticQuadtree::CellsAcross(const Axis& axis, int level) const
{
    return std::max(axis.cells >> (int(mLevels.size()) - 1 - level), 1);
}

const StaticQuadtree::Cell& StaticQuadtree::CellOf(int level, int x, int z) const
{
    return mLevels[level][z * CellsAcross(mX, level) + x];
}

StaticQuadtree::Cell& StaticQuadtree::CellOf(int level, int x, int z)
{
    return mLevels[level][z * CellsAcross(mX, level) + x];
}

std::unique_ptr<Proxy> StaticQuadtree::CreateProxy(uintptr_t user)
{
    auto item = std::make_unique<Item>(*this, user);
    ++mStatistics.proxies;
    File(*item);
    return item;
}

/// The cell for a box. It and those above it reach as high and low as the box from now on.
StaticQuadtree::Cell& StaticQuadtree::MakeRoom(const BoundingBox& box)
{
    const auto widen = [&box](Cell& cell) {
        const bool isWideEnough = cell.minY <= box.min.y && cell.maxY >= box.max.y;
        cell.minY = std::min(cell.minY, box.min.y);
        cell.maxY = std::max(cell.maxY, box.max.y);
        return !isWideEnough;
    };

    const int x0 = std::max(mX.CellAt(box.min.x), 0), x1 = std::min(mX.CellAt(box.max.x), mX.cells - 1);
    const int z0 = std::max(mZ.CellAt(box.min.z), 0), z1 = std::min(mZ.CellAt(box.max.z), mZ.cells - 1);
    if (x0 > x1 || z0 > z1)
    {
        widen(mOverflow);
        return mOverflow;
    }
    mX.reachMin = std::min(mX.reachMin, box.min.x);
    mX.reachMax = std::max(mX.reachMax, box.max.x);
    mZ.reachMin = std::min(mZ.reachMin, box.min.z);
    mZ.reachMax = std::max(mZ.reachMax, box.max.z);

    // the bits in which both corners differ tell how many levels above the finest they share a cell
    const auto differing = uint32_t(std::max(x0 ^ x1, z0 ^ z1));
    const int above = std::bit_width(differing);
    const int finest = int(mLevels.size()) - 1;
    for (int shift = above; shift <= finest && widen(CellOf(finest - shift, x0 >> shift, z0 >> shift));
         ++shift)
    {
        // a cell that was wide enough lies in others that are
    }
    return CellOf(finest - above, x0 >> above, z0 >> above);
}

void StaticQuadtree::File(Item& item)
{
    Cell& cell = MakeRoom(item.GetBounds());
    if (item.cell == &cell)
    {
        return; // it has moved a little, as most do
    }
    if (item.cell)
    {
        Unfile(item);
    }
    item.cell = &cell;
    item.previous = nullptr;
    item.next = cell.first;
    if (cell.first)
    {
        cell.first->previous = &item;
    }
    cell.first = &item;
}

void StaticQuadtree::Unfile(Item& item)
{
    (item.previous ? item.previous->next : item.cell->first) = item.next;
    if (item.next)
    {
        item.next->previous = item.previous;
    }
    item.cell = nullptr;
}

/// Cells at the border reach as far as the boxes that stick out of the grid there.
BoundingBox StaticQuadtree::CellBox(const Cell& cell, int level, int x, int z) const
{
    const auto range = [&](const Axis& axis, int index, float& min, float& max) {
        const int cells = CellsAcross(axis, level);
        const float size = axis.extent / float(cells);
        min = index == 0 ? axis.reachMin : float(index) * size - axis.extent / 2;
        max = index == cells - 1 ? axis.reachMax : float(index + 1) * size - axis.extent / 2;
    };
    BoundingBox box{{0, cell.minY, 0}, {0, cell.maxY, 0}};
    range(mX, x, box.min.x, box.max.x);
    range(mZ, z, box.min.z, box.max.z);
    return box;
}

void StaticQuadtree::QuerySphere(const MathPrim::Spheref& sphere, uint32_t mask, Results& results)
{
    ++mStatistics.sphereQueries;
    const auto visit = [&](const Cell& cell) {
        for (const Item* item = cell.first; item; item = item->next)
        {
            ++mStatistics.tested;
            if (item->GetMask() & mask && MathPrim::IntersectSphereBox(sphere, item->GetBounds()))
            {
                ++mStatistics.accepted;
                results.push_back(item->GetUser());
            }
        }
    };
    visit(mOverflow);

    // a sphere beyond the border may still touch what sticks out of the grid there
    const auto nearest = [](const Axis& axis, float coordinate) {
        return std::clamp(axis.CellAt(coordinate), 0, axis.cells - 1);
    };
    int x0 = nearest(mX, sphere.centre.x - sphere.radius), x1 = nearest(mX, sphere.centre.x + sphere.radius);
    int z0 = nearest(mZ, sphere.centre.z - sphere.radius), z1 = nearest(mZ, sphere.centre.z + sphere.radius);
    for (int level = int(mLevels.size()) - 1; level >= 0; --level)
    {
        for (int z = z0; z <= z1; ++z)
        {
            for (int x = x0; x <= x1; ++x)
            {
                visit(CellOf(level, x, z));
            }
        }
        x0 /= 2, x1 /= 2, z0 /= 2, z1 /= 2;
    }
}

template<class Test> void StaticQuadtree::Query(const Test& test, uint32_t mask, const Found& found) const
{
    for (const Item* item = mOverflow.first; item; item = item->next)
    {
        bool inside = false;
        if (item->GetMask() & mask && test(item->GetBounds(), inside))
        {
            (inside ? found.inside : found.touching).push_back(item->GetUser());
        }
    }
    QueryCell(test, mask, 0, 0, 0, false, found);
}

template<class Test>
void StaticQuadtree::QueryCell(const Test& test, uint32_t mask, int level, int x, int z, bool inside,
                               const Found& found) const
{
    const Cell& cell = CellOf(level, x, z);
    if (cell.minY > cell.maxY || (!inside && !test(CellBox(cell, level, x, z), inside)))
    {
        return;
    }
    for (const Item* item = cell.first; item; item = item->next)
    {
        bool itemInside = inside;
        if (item->GetMask() & mask && (inside || test(item->GetBounds(), itemInside)))
        {
            (itemInside ? found.inside : found.touching).push_back(item->GetUser());
        }
    }
    const int below = level + 1;
    if (below == int(mLevels.size()))
    {
        return;
    }
    // an axis that has run out of halvings has one child
    const int lastX = std::min(2 * x + 1, CellsAcross(mX, below) - 1);
    const int lastZ = std::min(2 * z + 1, CellsAcross(mZ, below) - 1);
    for (int childZ = 2 * z; childZ <= lastZ; ++childZ)
    {
        for (int childX = 2 * x; childX <= lastX; ++childX)
        {
            QueryCell(test, mask, below, childX, childZ, inside, found);
        }
    }
}

void StaticQuadtree::QueryPlanes(const MathPrim::Planef* planes, uint32_t count, uint32_t mask,
                                 Results& results) const
{
    Query(PlanesTest{planes, count}, mask, {results, results});
}

void StaticQuadtree::QueryFrustum(const MathPrim::Frustum& frustum, uint32_t mask, Results& results) const
{
    QueryPlanes(frustum.planes, 5, mask, results);
}

void StaticQuadtree::QueryFrustum(const MathPrim::Frustum& frustum, uint32_t mask, Results& touching,
                                  Results& inside) const
{
    Query(PlanesTest{frustum.planes, 5}, mask, {touching, inside});
}

void StaticQuadtree::QueryRay(const MathPrim::Rayf& ray, uint32_t mask, Results& results) const
{
    Query(RayTest{ray}, mask, {results, results});
}
}
}
