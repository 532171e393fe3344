#include "fx/data/FXCollisionSurface.h"

#include "kits/calc/Vector.h"

namespace
{
const FXCollisionSurface* currentSurface = nullptr;
}

void FXCollisionSurface::SetCurrent(const FXCollisionSurface* surface)
{
    currentSurface = surface;
}

const FXCollisionSurface& FXCollisionSurface::GetCurrent()
{
    if (currentSurface)
    {
        return *currentSurface;
    }
    static const FXPlanarSurface plane({0, 1, 0}, 1, -100);
    return plane;
}

bool FXPlanarSurface::IsBelow(const Math::Vector3f& point, Kind) const
{
    return Math::Dot(mNormal, point) + mD < 0;
}

void FXPlanarSurface::GetHeight(const Math::Vector3f& point, Hit& out, Kind) const
{
    out = {1, {point.x, -(mNormal.x * point.x + mNormal.z * point.z + mD), point.z}, mNormal, Land};
}

bool FXPlanarSurface::RayHit(const MathPrim::Segmentf& segment, Hit& out, Kind) const
{
    const float closing = Math::Dot(mNormal, segment.direction);
    if (std::abs(closing) < 1e-6f)
    {
        return false;
    }
    const float fraction = -(Math::Dot(mNormal, segment.origin) + mD) / closing;
    if (!(fraction >= 0 && fraction <= 1))
    {
        return false;
    }
    out = {fraction, segment.origin + segment.direction * fraction, mNormal, Land};
    return true;
}
