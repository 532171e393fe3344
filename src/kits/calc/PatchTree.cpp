#include "kits/calc/PatchTree.h"

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

using Math::Vector2f;
using Math::Vector3f;
using MathPrim::Trianglef;

Vector2f HeightFieldLayout::GridToWorld(float gridX, float gridZ) const
{
    return {gridX * cellSize - cellSize * (float(width) - 1) * 0.5f,
            gridZ * cellSize - cellSize * (float(height) - 1) * 0.5f};
}

namespace TerrainTriangle
{
Trianglef FromGrid(const Vertex (&vertices)[3], const HeightFieldLayout& field)
{
    const auto place = [&field](const Vertex& v) {
        const Vector2f ground = field.GridToWorld(float(v.gridX), float(v.gridZ));
        return Vector3f{ground.x, v.height, ground.y};
    };
    const Vector3f p0 = place(vertices[0]);
    return {p0, place(vertices[1]) - p0, place(vertices[2]) - p0};
}

float HeightAt(const Trianglef& triangle, const Vector2f& ground, Vector3f& normal)
{
    normal = Math::Cross(triangle.e1, triangle.e2);
    if (normal.y == 0)
    {
        return 0;
    }
    return (Math::Dot(normal, triangle.p0) - normal.x * ground.x - normal.z * ground.y) / normal.y;
}
}

namespace PatchTree
{
namespace
{
struct Direction
{
    int x, z;
};

constexpr Direction Corners[] = {{1, -1}, {1, 1}, {-1, 1}, {-1, -1}};

/// An edge with its two corners, in the order in which the fan is built.
struct Edge
{
    int bit;
    Direction middle;
    int first, second; // corners
};

constexpr Edge Edges[] = {{0, {0, 1}, 1, 2}, {2, {0, -1}, 3, 0}, {1, {1, 0}, 0, 1}, {3, {-1, 0}, 2, 3}};
}

int BuildFan(const Patch& patch, const HeightFieldLayout& field, uint32_t quadrants,
             Trianglef (&triangles)[8])
{
    const int halfSize = patch.level < 31 ? int(field.width >> (patch.level + 1)) : 0;
    const auto vertex = [&](Direction d) {
        return TerrainTriangle::Vertex{patch.centreX + halfSize * d.x, patch.centreZ + halfSize * d.z,
                                       patch.heights[3 * (d.x + 1) + d.z + 1]};
    };
    int count = 0;
    const auto add = [&](Direction first, Direction second) {
        triangles[count++] =
            TerrainTriangle::FromGrid({vertex({0, 0}), vertex(first), vertex(second)}, field);
    };
    for (const Edge& edge : Edges)
    {
        const Direction first = Corners[edge.first], second = Corners[edge.second];
        if (!(patch.splitEdges >> edge.bit & 1))
        {
            add(first, second);
            continue;
        }
        if (quadrants >> edge.first & 1)
        {
            add(first, edge.middle);
        }
        if (quadrants >> edge.second & 1)
        {
            add(edge.middle, second);
        }
    }
    return count;
}

bool PointInTriangle(const Trianglef& triangle, const Vector2f& ground)
{
    const Vector2f a = Vector2f{triangle.p0.x, triangle.p0.z} - ground;
    const Vector2f b = a + Vector2f{triangle.e1.x, triangle.e1.z};
    const Vector2f c = a + Vector2f{triangle.e2.x, triangle.e2.z};
    const float sides[] = {Math::Cross(a, b), Math::Cross(b, c), Math::Cross(c, a)};
    return (sides[0] >= 0 && sides[1] >= 0 && sides[2] >= 0) ||
           (sides[0] <= 0 && sides[1] <= 0 && sides[2] <= 0);
}

bool QueryHeight(const Patch* patch, const HeightFieldLayout& field, const Vector2f& ground, float& height,
                 Vector3f* normal)
{
    if (!patch || !MathPrim::Rect::Contains(patch->bounds, ground))
    {
        return false;
    }
    for (const Patch* child : patch->children)
    {
        // levels that grow keep a damaged tree from running in circles
        if (child && child->level > patch->level && QueryHeight(child, field, ground, height, normal))
        {
            return true;
        }
    }

    Trianglef triangles[8];
    const int count = BuildFan(*patch, field, AllQuadrants, triangles);
    Vector3f up{0, 1, 0};
    height = 0;
    for (int i = 0; i < count; ++i)
    {
        if (PointInTriangle(triangles[i], ground))
        {
            height = TerrainTriangle::HeightAt(triangles[i], ground, up);
            break;
        }
    }
    if (normal)
    {
        *normal = up.y < 0 ? -up : up;
    }
    return true;
}
}
