#include "nis/curves/Controller.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "nis/curves/ControllerChunks.h"
#include "nis/curves/ControllerTable.h"

namespace NIS
{
bool Controller::SetChild(uint32_t i, std::unique_ptr<Controller> child)
{
    if (i >= mChildren.size() || !dynamic_cast<FloatController*>(child.get()))
    {
        return false;
    }
    mChildren[i] = std::move(child);
    return true;
}

void Controller::SaveChildren(Chunky& out) const
{
    for (const std::unique_ptr<Controller>& child : mChildren)
    {
        child->Save(out);
    }
}

void Controller::ReadFloatChildren(Chunky& in, int count)
{
    for (int i = 0; i < count; ++i)
    {
        mChildren.push_back(ControllerTable::Load<FloatController>(in));
    }
}

const char* FloatController::GetName() const
{
    return Dictionary::Instance().GetString(mKey);
}

void TransformController::InitChannels()
{
    GetPosition().InitChannels();
    GetRotation().InitChannels();
}

void TransformController::SetValue(const Math::Matrix43f& transform)
{
    GetPosition().SetValue(transform.row[3]);
    GetRotation().SetValue(MathPrim::QuaternionFromMatrix(transform));
}

void TransformController::SetKey(float time, const Math::Matrix43f& transform)
{
    GetPosition().SetKey(time, transform.row[3]);
    GetRotation().SetKey(time, {0, 0, 0}, MathPrim::QuaternionFromMatrix(transform));
}

void TransformController::SetPositionKey(float time, const Math::Vector3f& position)
{
    GetPosition().SetKey(time, position);
}

void TransformController::SetRotationKey(float time, const Math::Vector3f& angleOffsets,
                                         const Math::Quaternionf& rotation)
{
    GetRotation().SetKey(time, angleOffsets, rotation);
}

void TransformController::TransformKeys(const Math::Matrix43f& transform)
{
    GetPosition().TransformKeys(transform);
    GetRotation().RotateKeys({0, 0, 0}, MathPrim::QuaternionFromMatrix(transform));
}

void TransformController::OffsetPositions(const Math::Vector3f& offset)
{
    GetPosition().OffsetValues(offset);
}

void TransformController::RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation)
{
    GetRotation().RotateKeys(angleOffsets, rotation);
}

Math::Matrix43f TransformController::Evaluate(float time) const
{
    const Math::Vector3f position = GetPosition().Evaluate(time);
    return Matrix43::Make(GetRotation().EvaluateMatrix(time, position), position);
}

Math::Vector3f TransformController::EvaluatePosition(float time) const
{
    return GetPosition().Evaluate(time);
}

Math::Quaternionf TransformController::EvaluateRotation(float time) const
{
    return MathPrim::QuaternionFromMatrix(Evaluate(time));
}

Math::Matrix43f TransformController::GetParentTransform(float) const
{
    return Math::Identity43;
}

void TransformController::CollectKeyTimes(KeyTimes& times) const
{
    times.clear();
    GetPosition().CollectKeyTimes(times);
    GetRotation().CollectKeyTimes(times);
}

void TransformController::ReadChildren(Chunky& in)
{
    mChildren.push_back(ControllerTable::Load<PositionController>(in));
    mChildren.push_back(ControllerTable::Load<RotationController>(in));
}

void EventController::SetChannel(Dictionary::Key name, EventKind kind)
{
    mName = name;
    mChannel = std::make_unique<Channel>(kind);
}

const char* EventController::GetName() const
{
    return Dictionary::Instance().GetString(mName);
}

void EventController::Save(Chunky& out) const
{
    const Channel none(EventKind{});
    const Channel& channel = mChannel ? *mChannel : none;
    OpenNamed(out, *this);
    out.WriteI32(int32_t(channel.GetKind()));
    out.PopChunk();
    channel.Save(out);
    out.PopChunk();
}

void EventController::Read(Chunky& in)
{
    const Dictionary::Key name = EnterNamed(in, *this);
    SetChannel(name, EventKind(in.ReadI32()));
    in.PopChunk();
    mChannel->Load(in);
    in.PopChunk();
}

void EventController::CopyFields(const Controller& other)
{
    mName = static_cast<const EventController&>(other).mName;
}
}
