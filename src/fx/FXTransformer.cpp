#include "fx/FXTransformer.h"

#include <span>

#include "dca/Context.h"
#include "kits/calc/Extras.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"

namespace
{
struct PlacementMode
{
    std::string_view name;
    bool needsSelf, needsOther;
};

// In the order of the enumerations.
constexpr PlacementMode PositionModes[] = {{"self", true, false},
                                           {"other", false, true},
                                           {"intersect_self", true, true},
                                           {"intersect_other", true, true},
                                           {"between", true, true}};
constexpr PlacementMode OrientationModes[] = {
    {"self", true, false},        {"other", false, true},      {"toward_self", true, true},
    {"toward_other", true, true}, {"forward", false, false},   {"backward", false, false},
    {"up", false, false},         {"down", false, false},      {"left", false, false},
    {"right", false, false},      {"up_local", true, false},   {"down_local", true, false},
    {"left_local", true, false},  {"right_local", true, false}};

const char* GetParameterText(const dca::CommandParameters& parameters, FXParameter parameter)
{
    const char* text = dca::GetString(parameters.GetKey(parameter));
    return text ? text : "";
}

size_t FindMode(std::span<const PlacementMode> modes, const dca::CommandParameters& parameters,
                FXParameter parameter)
{
    const std::string_view text = GetParameterText(parameters, parameter);
    const auto found = std::ranges::find(modes, text, &PlacementMode::name);
    if (found != modes.end())
    {
        return size_t(found - modes.begin());
    }
    dbWarningfAux(ArtChannel, "Command [%s] has bad '%s' parameter [%s].", parameters.GetCommand().GetName(),
                  FXGetParameterName(parameter), text);
    return 0;
}
}

const char* FXGetParameterName(unsigned parameter)
{
    constexpr const char* names[FXParameterCount] = {
        "fx",          "position", "orientation",  "length",          "scale",
        "self_marker", "other",    "other_marker", "spawn_offscreen", "stop_with_marker"};
    if (parameter >= FXParameterCount)
    {
        dbFatal(__FILE__, __LINE__, "Invalid parameter index [%d] for 'fx_attach'", parameter);
    }
    return names[parameter];
}

FX_Transformer::FX_Transformer(const dca::CommandParameters& parameters, dca::Context& context)
{
    const auto text = [&parameters](FXParameter parameter) {
        return GetParameterText(parameters, parameter);
    };
    const size_t position = FindMode(PositionModes, parameters, FXParameterPosition);
    const size_t orientation = FindMode(OrientationModes, parameters, FXParameterOrientation);
    mPosition = Position(position);
    mOrientation = Orientation(orientation);

    mIsLengthDistance = text(FXParameterLength) == std::string_view("distance");
    mLength = mIsLengthDistance ? 1 : parameters.GetNumber(FXParameterLength);
    mNeedsSelf =
        mIsLengthDistance || PositionModes[position].needsSelf || OrientationModes[orientation].needsSelf;
    mNeedsOther =
        mIsLengthDistance || PositionModes[position].needsOther || OrientationModes[orientation].needsOther;

    const bool isSizedByObject = text(FXParameterScale) == std::string_view("object");
    const float scale = isSizedByObject ? context.GetRadius() : parameters.GetNumber(FXParameterScale);
    mScale = scale > 0 ? scale : 1;

    const bool namesOther = *text(FXParameterOther) != 0;
    mSelfMarker = context.GetMarkerIndex(text(FXParameterSelfMarker));
    mOther = namesOther ? context.FindTargetIndex(parameters.GetKey(FXParameterOther)) : -1;
    mOtherMarker =
        namesOther && mOther < 0 ? -1 : context.GetTargetMarkerIndex(mOther, text(FXParameterOtherMarker));
}

bool FX_Transformer::GetTransform(dca::Context& context, Placement& out) const
{
    Math::Matrix43f self = Math::Identity43, other = Math::Identity43;
    if ((mNeedsSelf && !context.GetMarkerTransform(mSelfMarker, self)) ||
        (mNeedsOther && !context.GetTargetMarkerTransform(mOther, mOtherMarker, other)))
    {
        return false;
    }
    out.transform = GetRotation(self, other);
    out.transform.row[3] = GetPosition(context, self.row[3], other.row[3]);
    out.length = mIsLengthDistance ? Math::Length(other.row[3] - self.row[3]) : mLength;
    out.scale = mScale;
    return true;
}

Math::Matrix43f FX_Transformer::GetRotation(const Math::Matrix43f& self, const Math::Matrix43f& other) const
{
    if (mOrientation < Orientation::TowardSelf)
    {
        return mOrientation == Orientation::Self ? self : other;
    }
    const Math::Vector3f way = other.row[3] - self.row[3];
    const Math::Vector3f directions[] = {-way,        way,          {0, 0, 1},    {0, 0, -1},
                                         {0, 1, 0},   {0, -1, 0},   {-1, 0, 0},   {1, 0, 0},
                                         self.row[1], -self.row[1], -self.row[0], self.row[0]};
    return Matrix43::FromDirection(directions[int(mOrientation) - int(Orientation::TowardSelf)]);
}

Math::Vector3f FX_Transformer::GetPosition(dca::Context& context, const Math::Vector3f& self,
                                           const Math::Vector3f& other) const
{
    const Math::Vector3f way = Math::Normalize(other - self);
    Math::Vector3f hit;
    switch (mPosition)
    {
    case Position::Self:
        return self;
    case Position::Other:
        return other;
    case Position::IntersectSelf:
        return self != other && context.IntersectRay({self, way}, hit) ? hit : self;
    case Position::IntersectOther:
        return self != other && context.TargetIntersectRay(mOther, {other, -way}, hit) ? hit : other;
    default:
        return (self + other) / 2;
    }
}
