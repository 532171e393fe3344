#include "nis/streams/SimTriggerStream.h"

#include "kits/calc/Vector.h"
#include "kits/pack/SimInterface.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Entity.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Groups.h"
#include "nis/playback/Player.h"
#include "nis/streams/ActorStream.h"
#include "nis/streams/LocatorStream.h"
#include "nis/streams/StreamChunks.h"
#include "simvis/dispatch/AnimatorDispatch.h"

namespace NIS
{
namespace
{
constexpr uint32_t TriggerFolder = dbChannel("SIMT"), TriggerInfoFolder = dbChannel("SimI");
constexpr ChannelName OldTriggerChannels[] = {{0, "Trigger", EventKind::SimTrigger},
                                              {1, "PTrigger", EventKind::SimPointTrigger},
                                              {2, "Vesk", EventKind::Vesk},
                                              {3, "Explosion", EventKind::Explosion}};

const TransformController* FindLocator(const Player& player, const std::string& name)
{
    const Stream* locator = player.GetCinematic()->FindStreamByName(LocatorStreamInfo::Kind(), name);
    return locator ? locator->GetTransformController() : nullptr;
}
}

SimTriggerStreamInfo::SimTriggerStreamInfo() : InfoOf(ChannelCount)
{
    SetSlot(Triggers, ControllerTable::NewEvents("Trigger", EventKind::SimTrigger));
    SetSlot(PointTriggers, ControllerTable::NewEvents("PointTrigger", EventKind::SimPointTrigger));
    SetSlot(Scripts, ControllerTable::NewEvents("Vesk", EventKind::Vesk));
    SetSlot(Explosions, ControllerTable::NewEvents("Explosion", EventKind::Explosion));
}

void SimTriggerStreamFactory::Write(Chunky& out, const SimTriggerStream& stream) const
{
    out.WriteFolderChunk(TriggerFolder, StreamVersion);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(TriggerInfoFolder, PartVersion);
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> SimTriggerStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(TriggerFolder, StreamVersion).GetVersion();
    auto stream = std::make_unique<SimTriggerStream>(ReadStreamId(in));
    SimTriggerStreamInfo& info = stream->GetInfo();
    if (version >= StreamVersion)
    {
        in.ReadFolderChunk(TriggerInfoFolder, PartVersion);
        LoadControllers(in, info, 0, info.ChannelCount);
        in.PopChunk();

        // Some files have the triggers of effects here, which mean nothing to the game.
        if (const Channel* first = info.GetSlot(info.Triggers)->GetChannel();
            first && first->GetKind() == EventKind::Trigger)
        {
            info.SetSlot(info.Triggers, ControllerTable::NewEvents("Trigger", EventKind::SimTrigger));
        }
    }
    else
    {
        ChannelList list;
        LoadChannelList(in, OldTriggerChannels, list);
        for (const ChannelName& channel : OldTriggerChannels)
        {
            BindEventChannel(list, channel.keyIndex, info.GetSlot(uint32_t(channel.keyIndex)));
        }
    }
    in.PopChunk();
    return stream;
}

void SimTriggerExecutor::Update(const Step& step, StreamInstance& instance)
{
    if (step.newFrame)
    {
        RunTriggers(instance, step.previousFrameTime, step.frameTime);
    }
}

void SimTriggerExecutor::RunTriggers(StreamInstance& instance, float from, float to) const
{
    if (!mHandler || !mGroups)
    {
        return;
    }
    const SimTriggerStreamInfo& info = static_cast<SimTriggerInstance&>(instance).GetInfo();
    const Player& player = instance.GetPlayer();
    const float rate = player.GetFrameRate();
    std::optional<World::RandomScope> random; // scripts and commands may draw
    if (World* world = World::Current())
    {
        random.emplace(*world);
    }
    info.ForEventsInWindow<EventSimTrigger>(info.Triggers, from, to, rate,
                                            [&](const auto& event) { TriggerEntity(event); });
    info.ForEventsInWindow<EventSimPointTrigger>(info.PointTriggers, from, to, rate,
                                                 [&](const auto& event) { TriggerPoint(player, event); });
    if (mScript)
    {
        info.ForEventsInWindow<EventVesk>(info.Scripts, from, to, rate, [&](const auto& event) {
            mScript->RunString(event.scriptName, false);
        });
    }
    info.ForEventsInWindow<EventExplosion>(info.Explosions, from, to, rate,
                                           [&](const auto& event) { Explode(player, event); });
}

void SimTriggerExecutor::TriggerEntity(const EventSimTrigger& event) const
{
    EntityGroupTemp entities;
    if (const EGroup* group = mGroups->FindGroup(event.groupName.c_str()))
    {
        group->GetAllEntities(entities);
    }
    if (entities.size() == 1)
    {
        mHandler->TriggerEntity(entities.front()->GetID(), event.commands);
    }
}

void SimTriggerExecutor::TriggerPoint(const Player& player, const EventSimPointTrigger& event) const
{
    if (const TransformController* locator = FindLocator(player, event.locatorName))
    {
        mHandler->TriggerAt(locator->Evaluate(event.time), event.commands);
    }
    else
    {
        dbTimeStampedTracefAux("PointTrigger could not be executed, Locator '%s' does not exist.\n",
                               event.locatorName);
    }
}

void SimTriggerExecutor::Explode(const Player& player, const EventExplosion& event) const
{
    const TransformController* locator = FindLocator(player, event.locatorName);
    if (!locator)
    {
        dbWarningfAux(WarningChannel, "SimTrigger Explode - could not find locator '%s', IGNORED!",
                      event.locatorName);
        return;
    }
    const Math::Matrix43f place = locator->Evaluate(event.time);
    std::vector<StreamInstance*> actors;
    player.CollectInstances(ActorStreamInfo::Kind(), actors);
    AnimatorDispatch* dispatch = AnimatorDispatch::Get();
    for (const StreamInstance* actor : actors)
    {
        const TransformController* transform = actor->GetStream().GetTransformController();
        if (dispatch && transform &&
            Math::LengthSquared(transform->EvaluatePosition(event.time) - place.row[3]) <=
                event.radius * event.radius)
        {
            const VisualId visual = static_cast<const ActorInstance*>(actor)->visual;
            dispatch->SetVariable(visual, dca::GetKey("Death_Intensity"), 100, false);
            dispatch->SetEvent(visual, dca::GetKey("Death"));
        }
    }
    mHandler->TriggerAt(place, event.commands);
}
}
