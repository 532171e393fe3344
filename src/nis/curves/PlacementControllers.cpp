#include "nis/curves/PlacementControllers.h"

#include <algorithm>

#include "kits/calc/Extras.h"
#include "kits/calc/Vector.h"
#include "nis/curves/ControllerChunks.h"
#include "nis/curves/ControllerTable.h"

namespace NIS
{
namespace
{
constexpr float FarthestPosition = 1000, LargestAngle = 5000;
constexpr float RadiansPerDegree = Math::TwoPi / 360, DegreesPerRadian = 360 / Math::TwoPi;
constexpr uint32_t LinksChunk = dbChannel("Link");

constexpr float Math::Vector3f::*Axes[] = {&Math::Vector3f::x, &Math::Vector3f::y, &Math::Vector3f::z};
constexpr const char* AxisNames[] = {"X", "Y", "Z"};

/// The streams that are being asked for their place. One that is asked again from within closes a circle, and
/// then has none. The budget keeps a web of streams that all ask each other from taking for ever.
class Lookup
{
public:
    explicit Lookup(uint32_t streamId)
    {
        const TransformSource* streams = ControllerTable::GetStreams();
        const TransformController* found = streams ? streams->FindTransformController(streamId) : nullptr;
        if (sOpen.empty())
        {
            sBudget = MostLookups;
        }
        if (found && sBudget > 0 && std::ranges::find(sOpen, found) == sOpen.end())
        {
            --sBudget;
            sOpen.push_back(found);
            mTarget = found;
        }
    }

    ~Lookup()
    {
        if (mTarget)
        {
            sOpen.pop_back();
        }
    }

    Math::Matrix43f GetTransform(float time) const
    {
        return mTarget ? mTarget->Evaluate(time) : Math::Identity43;
    }
    Math::Vector3f GetPosition(float time) const
    {
        return mTarget ? mTarget->EvaluatePosition(time) : Math::Vector3f{0, 0, 0};
    }

private:
    static constexpr int MostLookups = 64;
    static inline std::vector<const TransformController*> sOpen;
    static inline int sBudget = 0;

    const TransformController* mTarget = nullptr;
};

FloatController& Component(const Controller& vector, int axis)
{
    return static_cast<FloatController&>(*const_cast<Controller&>(vector).GetChild(axis));
}

void InitComponents(Controller& vector, float limit)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(vector, axis).InitChannel(KeyOf(AxisNames[axis]), -limit, limit);
    }
}

void SetComponents(Controller& vector, const Math::Vector3f& value)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(vector, axis).SetValue(value.*Axes[axis]);
    }
}

Math::Vector3f EvaluateComponents(const Controller& vector, float time)
{
    return {Component(vector, 0).Evaluate(time), Component(vector, 1).Evaluate(time),
            Component(vector, 2).Evaluate(time)};
}

void CollectComponentTimes(const Controller& vector, KeyTimes& times)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(vector, axis).CollectKeyTimes(times);
    }
}

Math::Vector3f ToDegrees(const Math::Matrix3f& rotation)
{
    return MatrixToEulerXYZ(rotation) * DegreesPerRadian;
}

void SetAngleKey(FloatController& angle, float time, float degrees)
{
    angle.SetKey(time, UnwrapAngle(angle.Evaluate(time), degrees));
}
}

Math::Matrix3f EulerXYZToMatrix(const Math::Vector3f& angles)
{
    return Matrix3::RotationY(angles.y) * Matrix3::RotationX(angles.x) * Matrix3::RotationZ(angles.z);
}

Math::Vector3f MatrixToEulerXYZ(const Math::Matrix3f& rotation)
{
    const Math::Vector3f* row = rotation.row;
    if (std::abs(row[1].z) >= 1) // y and z turn about the same line
    {
        const float sign = row[1].z > 0 ? 1 : -1;
        return {sign * Math::HalfPi, -std::atan2(-sign * row[0].y, row[0].x), 0};
    }
    return {std::asin(row[1].z), -std::atan2(row[0].z, row[2].z), -std::atan2(row[1].x, row[1].y)};
}

float UnwrapAngle(float current, float angle)
{
    if (std::abs(angle - current) <= 180)
    {
        return angle;
    }
    const float rest = std::fmod(current, 360.0f);
    const float way = angle - (rest > 180 ? rest - 360 : rest);
    return current + way - (way > 180 ? 360.0f : way < -180 ? -360.0f : 0.0f);
}

void PositionXYZController::InitChannels()
{
    InitComponents(*this, FarthestPosition);
}

void PositionXYZController::SetValue(const Math::Vector3f& position)
{
    SetComponents(*this, position);
}

void PositionXYZController::SetKey(float time, const Math::Vector3f& position)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(*this, axis).SetKey(time, position.*Axes[axis]);
    }
}

void PositionXYZController::OffsetValues(const Math::Vector3f& offset)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(*this, axis).OffsetValues(offset.*Axes[axis]);
    }
}

void PositionXYZController::TransformKeys(const Math::Matrix43f& transform)
{
    KeyTimes times;
    CollectKeyTimes(times);
    std::vector<Math::Vector3f> moved;
    for (const float time : times)
    {
        moved.push_back(MathPrim::TransformPoint(Evaluate(time), transform));
    }
    for (size_t i = 0; i < times.size(); ++i)
    {
        SetKey(times[i], moved[i]);
    }
}

Math::Vector3f PositionXYZController::Evaluate(float time) const
{
    return EvaluateComponents(*this, time);
}

void PositionXYZController::CollectKeyTimes(KeyTimes& times) const
{
    CollectComponentTimes(*this, times);
}

void PositionXYZController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    SaveChildren(out);
    out.PopChunk();
}

void PositionXYZController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    ReadFloatChildren(in, 3);
    in.PopChunk();
}

void EulerXYZController::InitChannels()
{
    InitComponents(*this, LargestAngle);
}

void EulerXYZController::SetValue(const Math::Quaternionf& rotation)
{
    SetComponents(*this, ToDegrees(Matrix3::FromQuaternion(rotation)));
}

void EulerXYZController::SetKey(float time, const Math::Vector3f&, const Math::Quaternionf& rotation)
{
    const Math::Vector3f angles = ToDegrees(Matrix3::FromQuaternion(rotation));
    for (int axis = 0; axis < 3; ++axis)
    {
        SetAngleKey(Component(*this, axis), time, angles.*Axes[axis]);
    }
}

void EulerXYZController::RotateKeys(const Math::Vector3f&, const Math::Quaternionf& rotation)
{
    KeyTimes times, timesOfAxis[3];
    CollectKeyTimes(times);
    std::vector<Math::Vector3f> turned;
    for (const float time : times)
    {
        turned.push_back(ToDegrees(Matrix3::FromQuaternion(rotation) * EvaluateMatrix(time, {})));
    }
    for (int axis = 0; axis < 3; ++axis)
    {
        Component(*this, axis).CollectKeyTimes(timesOfAxis[axis]);
        for (size_t i = 0; i < times.size(); ++i)
        {
            if (std::ranges::binary_search(timesOfAxis[axis], times[i]))
            {
                SetAngleKey(Component(*this, axis), times[i], turned[i].*Axes[axis]);
            }
        }
    }
}

Math::Matrix3f EulerXYZController::EvaluateMatrix(float time, const Math::Vector3f&) const
{
    return EulerXYZToMatrix(EvaluateComponents(*this, time) * RadiansPerDegree);
}

Math::Vector3f EulerXYZController::EvaluateAngles(float time, const Math::Vector3f&) const
{
    return EvaluateComponents(*this, time);
}

void EulerXYZController::CollectKeyTimes(KeyTimes& times) const
{
    CollectComponentTimes(*this, times);
}

void EulerXYZController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    SaveChildren(out);
    out.PopChunk();
}

void EulerXYZController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    ReadFloatChildren(in, 3);
    in.PopChunk();
}

bool LookAtController::SetChild(uint32_t i, std::unique_ptr<Controller> child)
{
    const bool isSet = Controller::SetChild(i, std::move(child));
    if (isSet)
    {
        InitChannels();
    }
    return isSet;
}

void LookAtController::InitChannels()
{
    GetRoll().InitChannel(KeyOf("Roll"), -LargestAngle, LargestAngle);
}

void LookAtController::SetValue(const Math::Quaternionf&)
{
    GetRoll().SetValue(0);
}

void LookAtController::SetKey(float time, const Math::Vector3f& angleOffsets, const Math::Quaternionf&)
{
    GetRoll().SetKey(time, GetRoll().Evaluate(time) + angleOffsets.z);
}

void LookAtController::RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf&)
{
    GetRoll().OffsetValues(angleOffsets.z);
}

Math::Matrix3f LookAtController::EvaluateMatrix(float time, const Math::Vector3f& position) const
{
    const Math::Vector3f point = Lookup(target).GetPosition(time);
    const Math::Matrix43f upright = MathPrim::LookAtBasis(point, position, {0, 1, 0});
    const float roll = -GetRoll().Evaluate(time) * RadiansPerDegree;
    const Math::Vector3f up = std::cos(roll) * upright.row[1] + std::sin(roll) * upright.row[0];
    return Matrix3::FromMatrix43(MathPrim::LookAtBasis(point, position, up));
}

Math::Vector3f LookAtController::EvaluateAngles(float time, const Math::Vector3f& position) const
{
    return ToDegrees(EvaluateMatrix(time, position));
}

void LookAtController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteU32(target);
    out.PopChunk();
    SaveChildren(out);
    out.PopChunk();
}

void LookAtController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    in.ReadDataChunk(DataChunkId, 1000);
    target = in.ReadU32();
    in.PopChunk();
    ReadFloatChildren(in, 1);
    in.PopChunk();
}

void LookAtController::CopyFields(const Controller& other)
{
    target = static_cast<const LookAtController&>(other).target;
}

void PRSController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    SaveChildren(out);
    out.PopChunk();
}

void PRSController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    ReadChildren(in);
    in.PopChunk();
}

LinkController::Link LinkController::LinkAt(float time) const
{
    if (links.empty())
    {
        return {0, time};
    }
    const auto later = std::ranges::upper_bound(links, time, {}, &Link::time);
    const auto inForce = later == links.begin() ? later : later - 1;
    if (inForce->target == 0 && inForce != links.begin())
    {
        return {inForce[-1].target, inForce->time};
    }
    return {inForce->target, time};
}

Math::Matrix43f LinkController::GetParentTransform(float time) const
{
    const Link link = LinkAt(time);
    return link.target == 0 ? Math::Identity43 : Lookup(link.target).GetTransform(link.time);
}

void LinkController::SetValue(const Math::Matrix43f&)
{
    TransformController::SetValue(Math::Identity43);
}

void LinkController::SetKey(float time, const Math::Matrix43f& transform)
{
    TransformController::SetKey(time, transform * Matrix43::InvertAffine(GetParentTransform(time)));
}

void LinkController::SetPositionKey(float time, const Math::Vector3f& position)
{
    GetPosition().SetKey(
        time, MathPrim::TransformPoint(position, Matrix43::InvertAffine(GetParentTransform(time))));
}

void LinkController::SetRotationKey(float time, const Math::Vector3f& angleOffsets,
                                    const Math::Quaternionf& rotation)
{
    const Math::Quaternionf parent = MathPrim::QuaternionFromMatrix(GetParentTransform(time));
    GetRotation().SetKey(time, angleOffsets, Quaternion::Difference(parent, rotation));
}

Math::Matrix43f LinkController::Evaluate(float time) const
{
    const Math::Matrix43f parent = GetParentTransform(time);
    const Math::Vector3f position = MathPrim::TransformPoint(GetPosition().Evaluate(time), parent);
    const Math::Matrix3f own = GetRotation().EvaluateMatrix(time, position);
    return Matrix43::Make(GetRotation().IsAbsolute() ? own : own * Matrix3::FromMatrix43(parent), position);
}

Math::Vector3f LinkController::EvaluatePosition(float time) const
{
    return MathPrim::TransformPoint(GetPosition().Evaluate(time), GetParentTransform(time));
}

void LinkController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    out.WriteDataChunk(LinksChunk, 1000);
    out.WriteU32(uint32_t(links.size()));
    for (const Link& link : links)
    {
        out.WriteU32(link.target);
        out.WriteF32(link.time);
    }
    out.PopChunk();
    SaveChildren(out);
    out.PopChunk();
}

void LinkController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    in.ReadDataChunk(LinksChunk, 1000);
    links.resize(in.ReadCount(8));
    for (Link& link : links)
    {
        link = {in.ReadU32(), ReadFinite(in)};
    }
    in.PopChunk();
    ReadChildren(in);
    in.PopChunk();
}

void LinkController::CopyFields(const Controller& other)
{
    links = static_cast<const LinkController&>(other).links;
}

Math::Matrix43f ANQTransformController::Evaluate(float time) const
{
    Math::Quaternionf rotation = Math::IdentityQuaternion;
    Math::Vector3f position{0, 0, 0};
    animation.EvaluateTransform(std::max(time - startTime, 0.0f), rotation, position);
    return Matrix43::FromQuaternionTranslation(rotation, position) * TransformController::Evaluate(time);
}

Math::Vector3f ANQTransformController::EvaluatePosition(float time) const
{
    return Evaluate(time).row[3];
}

void ANQTransformController::Save(Chunky& out) const
{
    OpenFolder(out, *this);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteF32(startTime);
    out.PopChunk();
    animation.Save(out);
    SaveChildren(out);
    out.PopChunk();
}

void ANQTransformController::Read(Chunky& in)
{
    EnterFolder(in, *this);
    in.ReadDataChunk(DataChunkId, 1000);
    startTime = ReadFinite(in);
    in.PopChunk();
    animation.Load(in);
    ReadChildren(in);
    in.PopChunk();
}

void ANQTransformController::CopyFields(const Controller& other)
{
    const auto& source = static_cast<const ANQTransformController&>(other);
    animation = source.animation;
    startTime = source.startTime;
}
}
