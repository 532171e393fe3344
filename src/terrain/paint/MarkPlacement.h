#pragma once

#include "kits/calc/Types.h"

namespace dca
{
class CommandParameters;
class Context;
}

/// What the commands that leave marks on the ground have in common.
namespace Dirt::TT
{
enum MarkParameter : unsigned
{
    MarkName,
    MarkDuration,
    MarkSize,
    MarkSizeDelta,
    MarkPosition,
    MarkOrientation,
    MarkRotation,
    MarkRotationDelta,
    MarkRandomRotation,
    MarkRandomFlip,
    MarkParameterCount
};

/// The first one is called "image" here.
inline constexpr const char* MarkParameterNames[MarkParameterCount] = {
    "image",       "duration", "size",           "size delta",      "position",
    "orientation", "rotation", "rotation delta", "random rotation", "random flip"};

/// The markers that a mark lies under and is turned by.
struct MarkPlacement
{
    /// Draws the random part of the angle.
    MarkPlacement(const dca::CommandParameters& parameters, dca::Context& context);

    /// Which axis of the orientation marker gives the angle 0 when it points along the world's own.
    enum Axis
    {
        AxisX, // splats
        AxisZ  // decals
    };

    /// A marker that can't be read counts as the object itself.
    void Locate(dca::Context& context, Axis axis, Math::Vector2f& position, float& angle) const;

    float angleOffset; // radians
    int positionMarker, orientationMarker;
};

/// With its random part.
float DrawMarkSize(const dca::CommandParameters& parameters, const dca::Context& context);

struct MarkFlips
{
    bool x = false, y = false;
};
MarkFlips DrawMarkFlips(const dca::CommandParameters& parameters);
}
