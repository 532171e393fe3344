#pragma once

#include "kits/calc/Types.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace MathPrim
{
struct Frustum;
}

namespace MathCollision
{
/// Stands for an object in a spatial index.
class Proxy
{
public:
    explicit Proxy(uintptr_t user);
    virtual ~Proxy();
    Proxy(const Proxy&) = delete;
    Proxy& operator=(const Proxy&) = delete;

    virtual void SetBounds(const MathPrim::BoundingBox& box);

    uintptr_t GetUser() const { return mUser; }
    const MathPrim::BoundingBox& GetBounds() const { return mBox; }

    /// A query finds the proxy only when both masks share a bit. All are set at first.
    void SetMask(uint32_t mask) { mMask = mask; }
    uint32_t GetMask() const { return mMask; }

private:
    uintptr_t mUser;
    MathPrim::BoundingBox mBox;
    uint32_t mMask = ~0u;
};

namespace Internal
{
/// Objects on the ground around the origin, filed by their boxes in a pyramid of square cells: each in the
/// smallest cell that holds it. Main thread.
class StaticQuadtree
{
    class Item;

    struct Cell
    {
        Item* first = nullptr; // the item filed last
        float minY, maxY;      // of everything that was ever filed here or below; empty at first
    };

public:
    struct Statistics
    {
        uint32_t cells = 0, proxies = 0;
        uint32_t sphereQueries = 0, tested = 0, accepted = 0; // by sphere queries
    };

    /// The ground runs from -extent/2 to extent/2. The number of cells is rounded up to a power of two.
    StaticQuadtree(float extentX, float extentZ, float cellSize);
    ~StaticQuadtree();
    StaticQuadtree(const StaticQuadtree&) = delete;
    StaticQuadtree& operator=(const StaticQuadtree&) = delete;

    /// Found by queries until destroyed. Its bounds are its owner's to set.
    std::unique_ptr<Proxy> CreateProxy(uintptr_t user);

    // Append the user values of all that lie inside or touch, those filed last first within a cell.
    using Results = std::vector<uintptr_t>;
    void QuerySphere(const MathPrim::Spheref& sphere, uint32_t mask, Results& results);
    void QueryPlanes(const MathPrim::Planef* planes, uint32_t count, uint32_t mask, Results& results) const;
    void QueryFrustum(const MathPrim::Frustum& frustum, uint32_t mask, Results& results) const;
    void QueryRay(const MathPrim::Rayf& ray, uint32_t mask, Results& results) const;

    /// Keeps apart what lies wholly inside.
    void QueryFrustum(const MathPrim::Frustum& frustum, uint32_t mask, Results& touching,
                      Results& inside) const;

    const Statistics& GetStatistics() const { return mStatistics; }

private:
    /// One of the two directions of the ground.
    struct Axis
    {
        Axis(float extent, float cellSize);

        /// The finest cell that holds a coordinate, -1 below the grid and the number of cells above it.
        int CellAt(float coordinate) const;

        float extent, cellsPerUnit;
        int levels = 0, cells = 1; // halvings from the finest grid to a single cell; finest cells
        float reachMin, reachMax;  // of the grid and of all that sticks out of it
    };

    /// Two lists, which may be the same.
    struct Found
    {
        Results &touching, &inside;
    };

    /// What a query asks of a box. Inside: the box and all in it lie wholly within.
    template<class Test> void Query(const Test& test, uint32_t mask, const Found& found) const;
    template<class Test>
    void QueryCell(const Test& test, uint32_t mask, int level, int x, int z, bool inside,
                   const Found& found) const;

    Cell& MakeRoom(const MathPrim::BoundingBox& box);
    void File(Item& item);
    void Unfile(Item& item);
    MathPrim::BoundingBox CellBox(const Cell& cell, int level, int x, int z) const;

    int CellsAcross(const Axis& axis, int level) const;
    Cell& CellOf(int level, int x, int z);
    const Cell& CellOf(int level, int x, int z) const;

    Axis mX, mZ;
    std::vector<std::vector<Cell>> mLevels; // from a single cell to the finest grid, row by row
    Cell mOverflow;                         // for what lies wholly outside the grid
    Statistics mStatistics;
};
}
}
