#pragma once

namespace MathPrim
{
struct Frustum;
}

namespace Viz
{
class View;

/// What the scenes ask of the ground, besides drawing its objects. The terrain derives from this, too.
class Ground
{
public:
    virtual ~Ground() = default;

    /// Each frame before the world is drawn: what the ground needs to be seen from there. Height in pixels.
    virtual void PrepareView(const View& view, float viewportHeight) = 0;

    /// Of all the ground that lies inside.
    virtual float GetLowestVisibleHeight(const MathPrim::Frustum& frustum) const = 0;
};
}
