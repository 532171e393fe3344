#include "ui/ThickLine.h"

namespace
{
struct Sides
{
    Math::Vector2f minus, plus; // x and z
};

MathPrim::Vertex MakeCorner(const Math::Vector2f& at, const MathPrim::Vertex& point,
                            MathPrim::PackedColour colour, const LineTexture& texture, bool minus)
{
    return {at.x,
            point.y,
            at.y,
            colour,
            texture.u + point.u * texture.width,
            texture.v + (minus ? texture.height : 0)};
}
}

void AppendThickLine(const MathPrim::Vertex* points, int count, float width, const LineTexture& texture,
                     std::vector<MathPrim::Vertex>& triangles)
{
    triangles.reserve(triangles.size() + size_t(std::max(count, 0)) * 6);
    Sides end{};
    bool joined = false;
    for (int i = 1; i < count; ++i)
    {
        const MathPrim::Vertex &a = points[i - 1], &b = points[i];
        const float dx = b.x - a.x, dz = b.z - a.z, length = std::hypot(dx, dz);
        if (!(length > 0))
        {
            if (i == 1)
            {
                return;
            }
            joined = false;
            continue;
        }
        const float x = -dz / length * width / 2, z = dx / length * width / 2;
        const Sides begin = joined ? end : Sides{{a.x - x, a.z - z}, {a.x + x, a.z + z}};
        end = {{b.x - x, b.z - z}, {b.x + x, b.z + z}};
        joined = true;

        const MathPrim::Vertex nearMinus = MakeCorner(begin.minus, a, a.colour, texture, true);
        const MathPrim::Vertex nearPlus = MakeCorner(begin.plus, a, a.colour, texture, false);
        const MathPrim::Vertex farMinus = MakeCorner(end.minus, b, a.colour, texture, true);
        const MathPrim::Vertex farPlus = MakeCorner(end.plus, b, b.colour, texture, false);
        triangles.insert(triangles.end(), {nearMinus, nearPlus, farMinus, farMinus, nearPlus, farPlus});
    }
}
