#include "terrain/paint/MarkPlacement.h"

#include "dca/CommandDatabase.h"
#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Rand.h"

namespace Dirt::TT
{
namespace
{
float DrawShare()
{
    return float(Crt::Rand()) / float(Crt::RandMax);
}

Math::Matrix43f GetMarkerOrObject(dca::Context& context, int marker)
{
    Math::Matrix43f transform;
    return context.GetMarkerTransform(marker, transform) ? transform : context.GetTransform();
}
}

MarkPlacement::MarkPlacement(const dca::CommandParameters& parameters, dca::Context& context)
    : positionMarker(context.GetMarkerIndex(dca::GetText(parameters.GetKey(MarkPosition)).data())),
      orientationMarker(context.GetMarkerIndex(dca::GetText(parameters.GetKey(MarkOrientation)).data()))
{
    constexpr float perDegree = Math::Pi / 180;
    angleOffset = dca::GetText(parameters.GetKey(MarkRandomRotation)) == "yes"
                      ? DrawShare() * 2 * Math::Pi
                      : parameters.GetNumber(MarkRotation) * perDegree;
    angleOffset += DrawShare() * parameters.GetNumber(MarkRotationDelta) * perDegree;
}

void MarkPlacement::Locate(dca::Context& context, Axis axis, Math::Vector2f& position, float& angle) const
{
    const Math::Vector3f place = GetMarkerOrObject(context, positionMarker).row[3];
    position = {place.x, place.z};

    const Math::Vector3f way = GetMarkerOrObject(context, orientationMarker).row[axis == AxisX ? 0 : 2];
    const Math::Vector2f reference = axis == AxisX ? Math::Vector2f{1, 0} : Math::Vector2f{0, 1};
    const float length = std::hypot(way.x, way.z); // 0 for an axis that points straight up
    angle = angleOffset + (length > 1e-6f ? SignedAngle2D({way.x / length, way.z / length}, reference) : 0);
}

float DrawMarkSize(const dca::CommandParameters& parameters, const dca::Context& context)
{
    const bool isOfObject = dca::GetText(parameters.GetKey(MarkSize)) == "object";
    const float size = isOfObject ? 2 * context.GetRadius() : parameters.GetNumber(MarkSize);
    return size + DrawShare() * parameters.GetNumber(MarkSizeDelta);
}

MarkFlips DrawMarkFlips(const dca::CommandParameters& parameters)
{
    const int bits = dca::GetText(parameters.GetKey(MarkRandomFlip)) == "yes" ? Crt::Rand() : 0;
    return {(bits & 1) != 0, (bits & 2) != 0};
}
}
