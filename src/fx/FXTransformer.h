#pragma once

#include "kits/calc/Types.h"

namespace dca
{
class CommandParameters;
class Context;
}

/// The parameters of the commands that start effects.
enum FXParameter : unsigned
{
    FXParameterEffect,
    FXParameterPosition,
    FXParameterOrientation,
    FXParameterLength,
    FXParameterScale,
    FXParameterSelfMarker,
    FXParameterOther,
    FXParameterOtherMarker,
    FXParameterSpawnOffscreen,
    FXParameterStopWithMarker,
    FXParameterCount
};
const char* FXGetParameterName(unsigned parameter); // fatal beyond the last

/// Says where an effect belongs, by a marker of the object that started it and one of another object.
class FX_Transformer
{
public:
    struct Placement
    {
        Math::Matrix43f transform = Math::Identity43;
        float length = 1, scale = 1;
    };

    /// A mode that it doesn't know is warned about and counts as "self".
    FX_Transformer(const dca::CommandParameters& parameters, dca::Context& context);

    /// False, and `out` stays, when a marker that it needs is not there.
    bool GetTransform(dca::Context& context, Placement& out) const;

private:
    enum class Position
    {
        Self,
        Other,
        IntersectSelf, // where the line between the markers meets the object
        IntersectOther,
        Between
    };

    /// Of the effect's y axis.
    enum class Orientation
    {
        Self,
        Other,
        TowardSelf,
        TowardOther,
        Forward,
        Backward,
        Up,
        Down,
        Left,
        Right,
        UpLocal,
        DownLocal,
        LeftLocal,
        RightLocal
    };

    Math::Matrix43f GetRotation(const Math::Matrix43f& self, const Math::Matrix43f& other) const;
    Math::Vector3f GetPosition(dca::Context& context, const Math::Vector3f& self,
                               const Math::Vector3f& other) const;

    Position mPosition;
    Orientation mOrientation;
    int mSelfMarker, mOther, mOtherMarker; // mOther: a target of the context, -1 for its own object
    bool mNeedsSelf, mNeedsOther;
    bool mIsLengthDistance;
    float mLength, mScale;
};
