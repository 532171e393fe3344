#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Types.h"

namespace Dirt
{
class HeightGrid;
class TerrainLayout;

/// Chooses triangles out of height grids by the levels of their vertices. Kept between uses for its memory.
class BuilderMesh
{
public:
    static constexpr size_t MaxVertices = 65536; // as far as 16-bit indices reach

    struct Vertex
    {
        int16_t x, y; // in the grid of the ground
        float height;
        Math::Vector3f normal;
        Math::Vector2f paintOffset{}; // cells from here to the place on the ground that it looks like
    };

    /// Forgets all triangles.
    void Reset();

    /// Ground inside a square, as coarse as the least level says. Vertices beyond the grid are left out, and
    /// so are their triangles. False when a part of the ground was lost with them.
    bool BuildFromLevels(const HeightGrid& grid, const MathPrim::Rect2i& square, int leastLevel);

    /// Ground with every vertex.
    void AddFullGround(const HeightGrid& grid, const MathPrim::Rect2i& rect);

    /// What hangs down from the border of the ground in the rectangle and hides the gaps to neighbours of
    /// other detail, whose triangles have sides of at most that many cells. The border of the map has none.
    void AddSkirts(const HeightGrid& grid, const MathPrim::Rect2i& rect, int longestSide);

    /// Where water is above 0. The surface's first vertex is (x0, y0) on the ground.
    void AddWater(const HeightGrid& surface, int x0, int y0);

    const std::vector<Vertex>& GetVertices() const { return mVertices; }
    const std::vector<uint32_t>& GetIndices() const { return mIndices; }

    /// Without the skirts.
    size_t GetSurfaceIndexCount() const { return mSurfaceIndexCount; }

private:
    struct Place
    {
        int x, y;
    };

    /// Where the vertices come from.
    struct Source
    {
        const HeightGrid& grid;
        int offsetX = 0, offsetY = 0; // of the grid on the ground
        int outsideLevel = 0;
        bool isWater = false;
    };

    void BeginSource(const MathPrim::Rect2i& rect);
    void SplitSquare(const Source& source, const MathPrim::Rect2i& square, int leastLevel);
    void SplitTriangle(const Source& source, int leastLevel, Place first, Place second, Place tip);
    void AddAllCells(const Source& source, const MathPrim::Rect2i& rect);
    void AddTriangle(const Source& source, Place a, Place b, Place c);
    uint32_t GetOrAddVertex(const Source& source, const Place& place);
    uint32_t* FindSlot(int x, int y);

    std::vector<Vertex> mVertices;
    std::vector<uint32_t> mIndices;
    size_t mSurfaceIndexCount = 0;
    int64_t mArea = 0; // of the triangles since BeginSource, in half cells

    MathPrim::Rect2i mRect{};
    std::vector<uint32_t> mLookup; // of the vertices in that rectangle: index + 1, or 0
};
}
