#include "gamemap/MapTransform.h"

#include <cmath>

#include "kits/calc/Vector.h"

MapTransform MapTransform::Make(Math::Vector2f pan, float radians, Math::Vector2f scale,
                                Math::Vector2f centre)
{
    const float cosine = std::cos(radians), sine = std::sin(radians);
    MapTransform made{{cosine * scale.x, sine * scale.y}, {-sine * scale.x, cosine * scale.y}, centre};
    made.origin = made.Apply(pan);
    return made;
}

Math::Vector2f MapTransform::Revert(Math::Vector2f place) const
{
    const Math::Vector2f away = place - origin;
    const float area = Math::Cross(right, down); // never 0: the scale has a least value
    return {Math::Cross(away, down) / area, Math::Cross(right, away) / area};
}

Math::Matrix4f MapTransform::ToMatrix() const
{
    return {{{right.x, right.y, 0, 0}, {down.x, down.y, 0, 0}, {0, 0, 1, 0}, {origin.x, origin.y, 0, 1}}};
}
