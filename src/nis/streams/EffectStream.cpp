#include "nis/streams/EffectStream.h"

#include <algorithm>

#include "fx/FXManager.h"
#include "kits/calc/Text.h"
#include "nis/curves/Reading.h"
#include "nis/streams/StreamChunks.h"

namespace NIS
{
namespace
{
constexpr uint32_t EffectFolder = dbChannel("EFCT"), EffectInfoFolder = dbChannel("EffI");
constexpr ChannelName OldEffectChannels[] = {{0, "Translate", EventKind::CurveKey},
                                             {1, "Rotation", EventKind::CurveKey},
                                             {2, "Trigger", EventKind::Trigger},
                                             {3, "Visibility", EventKind::Bool}};

std::unique_ptr<Stream> LoadOldEffect(Chunky& in)
{
    in.ReadDataChunk(DataChunkId, PartVersion);
    std::string fxName = ReadText(in);
    auto stream = std::make_unique<EffectStream>(in.ReadU32());
    EffectStreamInfo& info = stream->GetInfo();
    info.fxName = std::move(fxName);
    in.ReadU32();
    info.SetName(ReadText(in));
    in.PopChunk();

    ChannelList list;
    LoadChannelList(in, OldEffectChannels, list);
    in.PopChunk();
    BindTransformChannels(list, *stream);
    BindEventChannel(list, 2, info.GetSlot(info.Triggers));
    BindEventChannel(list, 3, info.GetSlot(info.Visibility));
    return stream;
}

void TriggerEffect(FXManager& manager, EffectInstance& instance, const TransformController& transform,
                   const EventTrigger& trigger)
{
    constexpr float longestAdvance = 60; // seconds; the effect is stepped through all of them
    FXObjectManagerInterface& objects = manager.GetObjectManager();
    const auto slot = size_t(trigger.effectSlot);
    FXHandle effect = slot < instance.slots.size() ? instance.slots[slot].effect : FXHandle{};
    if (effect.IsNull())
    {
        effect = manager.Spawn(instance.GetInfo().fxName, transform.Evaluate(trigger.time));
        if (effect.IsNull())
        {
            return;
        }
        instance.SetSlotEffect(slot, effect, trigger.follow);
        effect.SetScale(trigger.scale);
        effect.SetLength(trigger.alpha); // an effect's second measure, whatever its type makes of it
        effect.Start(objects);
        effect.Show(objects);
    }
    else
    {
        effect.SetScale(trigger.scale);
    }
    if (trigger.advanceTime > 0)
    {
        effect.StepObject(objects, std::min(trigger.advanceTime, longestAdvance));
    }
}

bool IsEffectShown(const EffectStreamInfo& info, const Step& step)
{
    const Channel::Keys switches = info.GetEvents(info.Visibility, EventKind::Bool);
    const auto later = std::ranges::partition_point(switches, [&](const std::unique_ptr<Event>& event) {
        return FrameRoundedTime(event->time, step.framesPerSecond) <= std::max(step.frameTime, -1.0f);
    });
    return later == switches.begin() || later[-1]->As<EventBool>()->value;
}

void DestroyEffects(StreamInstance& instance)
{
    if (FXManager* manager = FXManager::Instance())
    {
        for (const EffectInstance::Slot& slot : static_cast<EffectInstance&>(instance).slots)
        {
            slot.effect.Destroy(manager->GetObjectManager());
        }
    }
}
}

EffectStreamInfo::EffectStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Transform, ControllerTable::NewTransform());
    SetSlot(Triggers, ControllerTable::NewEvents("Trigger", EventKind::Trigger));
    SetSlot(Visibility, ControllerTable::NewEvents("Visibility", EventKind::Bool));
}

bool EffectStreamInfo::GetParameter(const char* name, std::string& value) const
{
    const bool isKnown = StrEqualNoCase(name, "fxname");
    if (isKnown)
    {
        value = fxName;
    }
    return isKnown;
}

bool EffectStreamInfo::SetParameter(const char* name, const char* value)
{
    const bool isKnown = StrEqualNoCase(name, "fxname");
    if (isKnown)
    {
        fxName = value;
    }
    return isKnown;
}

bool EffectStreamInfo::IsValid() const
{
    if (FXManager::Instance())
    {
        FXManager::Preload(fxName.c_str());
    }
    return true;
}

void EffectInstance::Reset()
{
    for (size_t slot = 0; slot < slots.size(); ++slot)
    {
        SetSlotEffect(slot, {}, true);
    }
}

void EffectInstance::SetSlotEffect(size_t slot, const FXHandle& effect, bool follows)
{
    if (slot >= slots.size())
    {
        return;
    }
    if (FXManager* manager = FXManager::Instance())
    {
        slots[slot].effect.Kill(manager->GetObjectManager());
    }
    slots[slot] = {effect, follows};
}

void EffectStreamFactory::Write(Chunky& out, const EffectStream& stream) const
{
    const EffectStreamInfo& info = stream.GetInfo();
    out.WriteFolderChunk(EffectFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(EffectInfoFolder, PartVersion);
    out.WriteDataChunk(DataChunkId, PartVersion);
    out.WriteString(info.fxName);
    out.WriteString(info.GetName());
    out.PopChunk();
    SavePlacedRest(out, stream);
}

std::unique_ptr<Stream> EffectStreamFactory::Load(Chunky& in) const
{
    if (in.ReadFolderChunk(EffectFolder, StreamVersion).GetVersion() < StreamVersion)
    {
        return LoadOldEffect(in);
    }
    auto stream = std::make_unique<EffectStream>(ReadStreamId(in));
    EffectStreamInfo& info = stream->GetInfo();
    in.ReadFolderChunk(EffectInfoFolder, PartVersion);
    in.ReadDataChunk(DataChunkId, PartVersion);
    info.fxName = ReadText(in);
    info.SetName(ReadText(in));
    in.PopChunk();
    LoadPlacedRest(in, *stream);
    return stream;
}

void EffectExecutor::UpdateTransform(float time, StreamInstance& instance, bool)
{
    FXManager* manager = FXManager::Instance();
    const TransformController* transform = instance.GetStream().GetTransformController();
    if (!manager || !transform)
    {
        return;
    }
    for (const EffectInstance::Slot& slot : static_cast<EffectInstance&>(instance).slots)
    {
        if (slot.follows && !slot.effect.IsNull())
        {
            slot.effect.SetTransform(transform->Evaluate(time));
            slot.effect.Refresh(manager->GetObjectManager());
        }
    }
}

void EffectExecutor::Update(const Step& step, StreamInstance& instance)
{
    UpdateTransform(step.toTime, instance, false);
    FXManager* manager = FXManager::Instance();
    const TransformController* transform = instance.GetStream().GetTransformController();
    if (!step.newFrame || !manager || !transform)
    {
        return;
    }
    auto& own = static_cast<EffectInstance&>(instance);
    const EffectStreamInfo& info = own.GetInfo();
    info.ForEventsInWindow<EventTrigger>(
        info.Triggers, step.previousFrameTime, step.frameTime, step.framesPerSecond,
        [&](const EventTrigger& trigger) { TriggerEffect(*manager, own, *transform, trigger); });

    const bool isShown = IsEffectShown(info, step);
    for (const EffectInstance::Slot& slot : own.slots)
    {
        slot.effect.SetVisible(isShown);
        slot.effect.Refresh(manager->GetObjectManager());
    }
}

void EffectExecutor::SkipToEnd(float, float, StreamInstance& instance)
{
    DestroyEffects(instance);
}

void EffectExecutor::DoAtEnd(float, StreamInstance& instance)
{
    if (!mOrphanAtEnd)
    {
        DestroyEffects(instance);
    }
}
}
