#pragma once

#include "kits/calc/Types.h"

/// Carries places on a map, measured from its middle, to the screen: moved, turned and scaled. Both are
/// fractions of the window, y down.
struct MapTransform
{
    /// `scale` works along the axes of the screen, after the turn. radians: clockwise.
    static MapTransform Make(Math::Vector2f pan, float radians, Math::Vector2f scale, Math::Vector2f centre);

    Math::Vector2f Apply(Math::Vector2f place) const
    {
        return {place.x * right.x + place.y * down.x + origin.x,
                place.x * right.y + place.y * down.y + origin.y};
    }
    Math::Vector2f Revert(Math::Vector2f place) const;
    Math::Matrix4f ToMatrix() const;

    Math::Vector2f right{1, 0}, down{0, 1}; // where the map's axes point
    Math::Vector2f origin{0, 0};
};
