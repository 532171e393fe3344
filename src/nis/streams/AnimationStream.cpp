#include "nis/streams/AnimationStream.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "nis/curves/Reading.h"
#include "nis/playback/Player.h"
#include "nis/streams/StreamChunks.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "viz/Manager.h"

namespace NIS
{
namespace
{
constexpr uint32_t AnimationFolder = dbChannel("ANIM"), AnimationInfoFolder = dbChannel("AniI");
constexpr ChannelName OldAnimationChannels[] = {{0, "Animation", EventKind::AnimCmd}};

std::unique_ptr<Stream> LoadOldAnimation(Chunky& in)
{
    in.ReadDataChunk(DataChunkId, PartVersion);
    auto stream = std::make_unique<AnimationStream>(in.ReadU32());
    AnimationStreamInfo& info = stream->GetInfo();
    in.ReadU32();
    info.blueprint = ReadText(in);
    info.SetName(ReadText(in));
    Math::Matrix43f transform;
    in.ReadArray(&transform.row[0].x, 12);
    in.PopChunk();

    ChannelList list;
    LoadChannelList(in, OldAnimationChannels, list);
    in.PopChunk();
    stream->GetTransformController()->SetValue(transform);
    BindEventChannel(list, 0, info.GetSlot(info.Commands));
    return stream;
}
}

AnimationStreamInfo::AnimationStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Transform, ControllerTable::NewTransform());
    SetSlot(Commands, ControllerTable::NewEvents("Animation", EventKind::AnimCmd));
}

bool AnimationStreamInfo::GetParameter(const char* name, std::string& text) const
{
    const bool isKnown = StrEqualNoCase(name, "blueprint");
    if (isKnown)
    {
        text = blueprint;
    }
    return isKnown;
}

bool AnimationStreamInfo::SetParameter(const char* name, const char* text)
{
    const bool isKnown = StrEqualNoCase(name, "blueprint");
    if (isKnown)
    {
        blueprint = text;
    }
    return isKnown;
}

void AnimationInstance::Reset()
{
    std::erase(GetPlayer().forcedUpdates, visual);
    if (AnimatorDispatch* dispatch = AnimatorDispatch::Get())
    {
        dispatch->DestroyVisual(visual);
    }
    visual = 0;
    playedUntil = -1;
}

void AnimationStreamFactory::Write(Chunky& out, const AnimationStream& stream) const
{
    const AnimationStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(AnimationFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(AnimationInfoFolder, StreamVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteU32(info.value);
    out.WriteString(info.GetName());
    out.WriteString(info.blueprint);
    out.PopChunk();
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> AnimationStreamFactory::Load(Chunky& in) const
{
    if (in.ReadFolderChunk(AnimationFolder, StreamVersion).GetVersion() < StreamVersion)
    {
        return LoadOldAnimation(in);
    }
    auto stream = std::make_unique<AnimationStream>(ReadStreamId(in));
    AnimationStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(AnimationInfoFolder, StreamVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.value = in.ReadU32();
    info.SetName(ReadText(in));
    info.blueprint = ReadText(in);
    in.PopChunk();
    LoadPlacedRest(in, *stream);
    return stream;
}

void AnimationExecutor::CreateVisual(AnimationInstance& instance, const Math::Matrix43f& transform)
{
    instance.visual = mCommands.CreateVisual(instance.GetInfo().blueprint, transform,
                                             mPlayer.GetInterpolation(), mPlayer.GetFrameRate());
    if (AnimatorVisual* visual = mCommands.FindAnimatorVisual(instance.visual))
    {
        visual->GetInstance().SetPosesOnlyVisibleBones(false); // a camera may hang on any of them
        mPlayer.forcedUpdates.push_back(instance.visual);
        Viz::Manager::Get()->UpdateObject(visual, 0);
    }
}

void AnimationExecutor::PlayStep(AnimationInstance& instance, float to)
{
    const TransformController* controller = instance.GetStream().GetTransformController();
    if (!controller)
    {
        return;
    }
    const Math::Matrix43f transform = controller->Evaluate(to);
    if (!instance.visual)
    {
        CreateVisual(instance, transform);
    }
    if (!instance.visual)
    {
        return;
    }
    instance.GetInfo().ForEventsInWindow<EventAnimCmd>(
        AnimationStreamInfo::Commands, std::exchange(instance.playedUntil, to), to, mPlayer.GetFrameRate(),
        [&](const EventAnimCmd& event) {
            if (event.command)
            {
                mCommands.ApplyCommand(*event.command, instance.visual);
            }
        });
    mCommands.GetDispatch().SetTransform(instance.visual, &transform, false, 0);
}

void AnimationExecutor::ForceUpdate(const AnimationInstance& instance) const
{
    if (AnimatorVisual* visual = mCommands.FindAnimatorVisual(instance.visual))
    {
        visual->ForceUpdate();
        Viz::Manager::Get()->AddForcedUpdate(visual);
    }
}

void AnimationExecutor::UpdateTransform(float time, StreamInstance& instance, bool isAtOnce)
{
    if (const TransformController* controller = instance.GetStream().GetTransformController())
    {
        const Math::Matrix43f transform = controller->Evaluate(time);
        mCommands.GetDispatch().SetTransform(static_cast<AnimationInstance&>(instance).visual, &transform,
                                             !isAtOnce, 1);
    }
}

void AnimationExecutor::SetTime(float time, StreamInstance& instance)
{
    auto& own = static_cast<AnimationInstance&>(instance);
    PlayStep(own, time);
    ForceUpdate(own);
}

void AnimationExecutor::Update(const Step& step, StreamInstance& instance)
{
    auto& own = static_cast<AnimationInstance&>(instance);
    if (step.newFrame)
    {
        // Rounding may leave the step a hair short of the frame that it has passed.
        PlayStep(own, std::max({step.toTime, step.previousFrameTime, own.playedUntil}));
    }
    ForceUpdate(own);
}

void AnimationExecutor::DoAtEnd(float, StreamInstance& instance)
{
    if (Visual* visual = mCommands.GetDispatch().GetVisual(static_cast<AnimationInstance&>(instance).visual))
    {
        Viz::Manager::Get()->RemoveForcedUpdate(visual);
    }
}

bool AnimationExecutor::FindModelCamera(float time, const std::string& name, MathPrim::Camera& camera)
{
    constexpr float nearest = 0.001f;
    std::vector<StreamInstance*> instances;
    mPlayer.CollectInstances(AnimationStreamInfo::Kind(), instances);
    for (const StreamInstance* instance : instances)
    {
        const AnimatorVisual* visual =
            mCommands.FindAnimatorVisual(static_cast<const AnimationInstance*>(instance)->visual);
        if (!visual)
        {
            continue;
        }
        ra::RenderModelInstance& model = visual->GetInstance();
        for (size_t i = 0; i < model.GetModel().GetCameraCount(); ++i)
        {
            if (StrEqualNoCase(model.GetModel().GetCamera(i).name, name) && model.EvaluateCamera(i, camera))
            {
                const Math::Matrix43f place = instance->GetStream().GetTransformController()->Evaluate(time);
                camera.SetWorldTransform(Matrix4::MultiplyBy43(camera.transform, place));
                camera.SetNearPlane(std::max(camera.nearDistance, nearest));
                return true;
            }
        }
    }
    return false;
}
}
