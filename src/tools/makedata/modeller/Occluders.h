#pragma once

#include "tools/makedata/modeller/Shape.h"

namespace Modeller
{
/// The triangles that keep the sky's light from a model's hollows, in a tree of boxes.
class Occluders
{
public:
    /// Takes the finest level; rubble and cut-out pictures let the light through.
    Occluders(std::span<const Shape> shapes, bool standsOnGround);

    /// Direction: of unit length.
    bool IsBlocked(const Vector3f& from, const Vector3f& direction, float reach) const;

    /// Foundations reach below the ground, and come to light only on slopes.
    bool IsBuried(const Vector3f& place) const { return mStandsOnGround && place.y < -0.1f; }

    /// The ray of that number among `count` that together cover the sky above a surface evenly.
    static Vector3f GetRay(const Vector3f& normal, int number, int count);

private:
    struct Node
    {
        Vector3f min, max;
        uint32_t first,
            count; // triangles; with a count of 0 `first` is the second child, the first one follows
    };

    void Split(uint32_t first, uint32_t count);

    std::vector<MathPrim::Trianglef> mTriangles;
    std::vector<Node> mNodes;
    bool mStandsOnGround;
};
}
