#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "tools/makedata/modeller/Noise.h"
#include "tools/makedata/modeller/Value.h"

namespace Modeller
{
/// The triangles of one shape at one level of detail.
struct Solid
{
    struct Corner
    {
        uint32_t point;
        Vector2f flat;   // metres on the unrolled or flattened surface
        Vector2f uv;     // in the picture that covers the shape, or in the atlas once it is unwrapped
        Vector3f normal; // after FindNormals
    };

    /// Seen from outside, (p1 - p0) x (p2 - p0) points at the eye.
    struct Triangle
    {
        std::array<Corner, 3> corners;
        bool isRolled; // part of a round side that unrolls in one piece; all others are flattened
        int chart = -1;
    };

    std::vector<Vector3f> points; // none twice
    std::vector<Triangle> triangles;
    std::map<std::string, std::vector<Vector3f>> frames; // morph frames: how far each point moves

    /// As long as twice the triangle's area.
    Vector3f GetAreaNormal(const Triangle& triangle) const;
    float GetArea() const;

    /// A mirroring transform keeps the outside outside.
    void Transform(const Math::Matrix43f& transform);
    void TurnInsideOut();

    /// Smooth across edges that bend by less than the angle. Big triangles outweigh small ones, so that a
    /// bevel looks round and the faces beside it stay flat.
    void FindNormals(float degrees);

    /// The edges that stick out by more than the angle: where paint wears off. After FindNormals.
    std::vector<std::array<Vector3f, 2>> FindRidges(float degrees) const;
};

bool IsMirroring(const Math::Matrix43f& transform);

/// The shape that a table of a recipe describes, around its own origin. Level 0 is the finest; higher levels
/// have fewer sides and no bevels.
Solid MakeSolid(const Value& shape, int level);

/// Up to which angle shapes of this kind are shaded smoothly.
float GetSmoothAngle(const Value& shape);
}
