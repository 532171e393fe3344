#include "fx/data/FXSampling.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Extras.h"
#include "kits/calc/Vector.h"
#include "kits/core/Random.h"

using Math::Vector3f;

Random& FXRandom()
{
    static Random generator(4);
    return generator;
}

float FXRandomUnit()
{
    return FXRandom().GetUnitInclusive();
}

Vector3f FXRandomVector()
{
    return {2 * FXRandomUnit() - 1, 2 * FXRandomUnit() - 1, 2 * FXRandomUnit() - 1}; // braces keep the order
}

Vector3f FXRandomConeDirection(const Vector3f& axis, float inner, float outer)
{
    if (outer < 0.01f)
    {
        return axis;
    }
    const float least = std::min(inner, outer) / 2, most = outer / 2;
    const float polar = least + FXRandomUnit() * (most - least);
    const float azimuth = Math::TwoPi * FXRandomUnit();
    const Math::Matrix43f basis = Matrix43::FromDirection(axis);
    const Vector3f aside = basis.row[2] * std::sin(azimuth) + basis.row[0] * std::cos(azimuth);
    const Vector3f direction = Math::Normalize(axis * std::cos(polar) + aside * std::sin(polar));

    // The angle is measured up to a right one only, so a cone that lies wholly behind comes out in front.
    // Measuring it again would also turn directions round that a rounding has put just outside.
    return least > Math::HalfPi ? -direction : direction;
}

Vector3f FXEmitterShapePoint(FXEmitterShape shape, const Math::Matrix43f& transform, const Vector3f& volume,
                             const Vector3f& direction)
{
    const Vector3f random = FXRandomVector();
    const Vector3f local{Math::Dot(direction, transform.row[0]), Math::Dot(direction, transform.row[1]),
                         Math::Dot(direction, transform.row[2])};
    const bool isUpright = local.y >= 0.999f || (local.x == 0 && local.z == 0);
    const Vector3f level = isUpright ? Vector3f{random.x, 0, random.z} : Vector3f{local.x, 0, local.z};

    Vector3f point = random;
    switch (shape)
    {
    case FXEmitterShape::Box:
    case FXEmitterShape::BoxSurface:
        point = FXNormaliseBox(local);
        break;
    case FXEmitterShape::Ellipsoid:
    case FXEmitterShape::EllipsoidSurface:
        point = local;
        break;
    case FXEmitterShape::Cylinder:
    case FXEmitterShape::CylinderSurface:
        point = FXNormaliseCylinder(local);
        break;
    case FXEmitterShape::SquarePerimeter:
        point = FXNormaliseBox(level);
        break;
    case FXEmitterShape::CirclePerimeter:
        point = Math::Normalize(level);
        break;
    }
    if (shape <= FXEmitterShape::Cylinder)
    {
        point *= FXRandomUnit();
    }
    return MathPrim::TransformPoint({point.x * volume.x, point.y * volume.y, point.z * volume.z}, transform);
}

float FXPointSegmentDistanceSq(const Vector3f& a, const Vector3f& p, const Vector3f& b)
{
    const Vector3f way = b - a;
    const float along = Math::Dot(p - a, way), whole = Math::LengthSquared(way);
    const Vector3f nearest = along <= 0 ? a : along >= whole ? b : a + way * (along / whole);
    return Math::LengthSquared(p - nearest);
}

Vector3f FXNormaliseBox(const Vector3f& v)
{
    const float largest = std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)});
    return largest > 0 ? v / largest : Vector3f{0, 0, 0};
}

Vector3f FXNormaliseCylinder(const Vector3f& v)
{
    const float largest = std::max(std::sqrt(v.x * v.x + v.z * v.z), std::abs(v.y));
    return largest > 0 ? v / largest : Vector3f{0, 0, 0};
}
