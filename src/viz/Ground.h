#pragma once

#include <functional>

#include "kits/calc/Types.h"

namespace MathPrim
{
class Camera;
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
    virtual void BuildChunks(const View& view, float viewportHeight) = 0;

    /// Shows the marks that waited to be seen, where the test accepts their rectangle of x and z.
    virtual void UpdatePendingVisible(const std::function<bool(const MathPrim::Rect2f&)>& isVisible) = 0;

    /// Of all the ground that lies inside.
    virtual float GetLowestVisibleHeight(const MathPrim::Frustum& frustum) const = 0;

    struct WaterInSight
    {
        float level = 0;
        MathPrim::Rect2f onScreen; // holds all of it; 0 to 1, from the top left
    };

    /// Of several levels the one that takes most of the view. False when no water is in sight.
    virtual bool FindWater(const MathPrim::Camera& camera, WaterInSight& out) const = 0;

    bool areShapesLate = false; // new craters show from the next frame on that says otherwise
};
}
