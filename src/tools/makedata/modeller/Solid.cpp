/*
 * Works on finished triangles: their area, place, winding, shading normals and sharp edges. Which
 * side is outside is held by the order of a triangle's corners alone, and GetAreaNormal reads it
 * from there. So changes of place or winding come first, then FindNormals, then FindRidges, which
 * needs the corners' normals.
 */
#include "tools/makedata/modeller/Solid.h"

namespace Modeller
{
bool IsMirroring(const Math::Matrix43f& transform)
{
    // The determinant of the three rows; a scale of {-1, 1, 1} gives -1.
    return Math::Dot(Math::Cross(transform.row[0], transform.row[1]), transform.row[2]) < 0;
}

Vector3f Solid::GetAreaNormal(const Triangle& triangle) const
{
    const Vector3f& first = points[triangle.corners[0].point];
    return Math::Cross(points[triangle.corners[1].point] - first, points[triangle.corners[2].point] - first);
}

float Solid::GetArea() const
{
    float area = 0;
    for (const Triangle& triangle : triangles)
    {
        area += Math::Length(GetAreaNormal(triangle)) / 2;
    }
    return area;
}

void Solid::Transform(const Math::Matrix43f& transform)
{
    for (Vector3f& point : points)
    {
        point = MathPrim::TransformPoint(point, transform);
    }
    for (auto& [name, moves] : frames)
    {
        for (Vector3f& move : moves)
        {
            // Frames hold moves and not places, so they must not be shifted.
            move = MathPrim::RotateVector(move, transform);
        }
    }
    if (IsMirroring(transform))
    {
        TurnInsideOut();
    }
}

void Solid::TurnInsideOut()
{
    for (Triangle& triangle : triangles)
    {
        // Flips the cross product. Normals that the corners already have stay as they were.
        std::swap(triangle.corners[1], triangle.corners[2]);
    }
}

void Solid::FindNormals(float degrees)
{
    const float least = std::cos(degrees * Math::Pi / 180);
    std::vector<std::vector<Vector3f>> around(points.size());
    for (const Triangle& triangle : triangles)
    {
        for (size_t i = 0; i < 3; ++i)
        {
            // by the angle too, so that it doesn't matter along which diagonal a face was cut
            const Vector3f& at = points[triangle.corners[i].point];
            const float cosine = Math::Dot(Math::Normalize(points[triangle.corners[(i + 1) % 3].point] - at),
                                           Math::Normalize(points[triangle.corners[(i + 2) % 3].point] - at));
            // The limit of 0.9999 keeps the angle above zero, so that a needle's share still has a
            // direction to compare.
            around[triangle.corners[i].point].push_back(GetAreaNormal(triangle) *
                                                        std::acos(std::clamp(cosine, -1.0f, 0.9999f)));
        }
    }
    for (Triangle& triangle : triangles)
    {
        const Vector3f own = Math::Normalize(GetAreaNormal(triangle));
        for (Corner& corner : triangle.corners)
        {
            Vector3f sum{0, 0, 0};
            for (const Vector3f& other : around[corner.point])
            {
                // Compared with this triangle itself, so corners at one point can get different
                // normals. For 50 degrees the limit is 0.64, and faces at a right angle, with 0,
                // stay apart. The slack lets a triangle count itself at 0 degrees despite
                // rounding.
                if (Math::Dot(Math::Normalize(other), own) >= least - 1e-4f)
                {
                    sum += other;
                }
            }
            corner.normal = Math::Normalize(sum);
        }
    }
}

std::vector<std::array<Vector3f, 2>> Solid::FindRidges(float degrees) const
{
    const float most = std::cos(degrees * Math::Pi / 180);
    struct Side
    {
        Vector3f normal, atStart, atEnd; // of the triangle that runs along the edge, and of its corners
        bool isRolled;
    };
    std::map<std::pair<uint32_t, uint32_t>, Side> sides;
    for (const Triangle& triangle : triangles)
    {
        for (size_t i = 0; i < 3; ++i)
        {
            const Corner &start = triangle.corners[i], &end = triangle.corners[(i + 1) % 3];
            // Neighbours wound alike run along their common edge in opposite directions, so each
            // finds the other under the swapped pair.
            sides[{start.point, end.point}] = {Math::Normalize(GetAreaNormal(triangle)), start.normal,
                                               end.normal, triangle.isRolled};
        }
    }
    std::vector<std::array<Vector3f, 2>> ridges;
    for (const auto& [edge, side] : sides)
    {
        const Vector3f &from = points[edge.first], &to = points[edge.second];
        const auto found = sides.find({edge.second, edge.first});
        // An open border counts whatever the angle.
        if (found == sides.end())
        {
            ridges.push_back({from, to});
            continue;
        }
        const Side& other = found->second;
        // Facets of a round side are no ridge where their smoothed normals nearly agree at the
        // edge's first point, which is the other side's end.
        const bool isRound = side.isRolled && other.isRolled && Math::Dot(side.atStart, other.atEnd) > 0.9f;
        // The order of the indices takes only one of the two directions, so no ridge comes twice.
        // The last test leaves out grooves: the cross product runs along the edge only where the
        // surface bends outwards.
        if (edge.first < edge.second && !isRound && Math::Dot(side.normal, other.normal) < most &&
            Math::Dot(Math::Cross(side.normal, other.normal), to - from) > 0)
        {
            ridges.push_back({from, to});
        }
    }
    return ridges;
}
}
