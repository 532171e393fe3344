#include "renderanim/anim/AnimEvents.h"

#include <algorithm>
#include <cmath>

#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/fault/Fault.h"

namespace ra
{
namespace
{
constexpr uint32_t EventFolder = dbChannel("EVCT"), EventChunk = dbChannel("EVNT");
constexpr uint32_t EventVersion = 2;

// Where the windows of the special times end.
constexpr float StartWindowEnd = -1.5f, FinishWindowEnd = 999.1f, RemovalWindowEnd = 1001;

dca::Key ReadEventName(Chunky& chunky)
{
    char name[80];
    chunky.ReadString(name, sizeof name);
    return dca::GetKey(name);
}

AnimEvent ReadAnimEvent(Chunky& chunky)
{
    AnimEvent event;
    chunky.ReadDataChunk(EventChunk, EventVersion);
    event.anim = ReadEventName(chunky);
    const float time = chunky.ReadF32();
    event.time = std::isnormal(time) ? time : 0;
    event.action = ReadEventName(chunky);
    chunky.PopChunk();

    if (Chunky::ChunkHeader next; chunky.PeekNextChunk(next) && next.GetID() == dbChannel("CNBP"))
    {
        event.condition.Load(chunky);
    }
    if (event.time < 0 && !event.condition.terms.empty())
    {
        dbWarningfAux(ArtChannel, "Ambient AnimEvents can't have conditions. Anim=[%s], Action=[%s]",
                      dca::GetText(event.anim), dca::GetText(event.action));
    }
    return event;
}
}

void AnimEventTable::AddAnimEvent(const AnimEvent& event)
{
    std::vector<AnimEvent>& events = mEvents[event.anim];
    events.insert(std::ranges::upper_bound(events, event.time, {}, &AnimEvent::time), event);
}

size_t AnimEventTable::GetAnimEventCount() const
{
    size_t count = 0;
    for (const auto& [anim, events] : mEvents)
    {
        count += events.size();
    }
    return count;
}

const AnimEvent& AnimEventTable::GetAnimEvent(size_t index) const
{
    for (const auto& [anim, events] : mEvents)
    {
        if (index < events.size())
        {
            return events[index];
        }
        index -= events.size();
    }
    dbFatal(__FILE__, __LINE__, "ANIMEVENT -- Invalid index for an event");
}

std::span<const AnimEvent> AnimEventTable::GetEventsOf(dca::Key anim) const
{
    const auto found = mEvents.find(anim);
    return found == mEvents.end() ? std::span<const AnimEvent>() : found->second;
}

void ReadAnimEvents(Chunky& chunky, AnimEventTable& table)
{
    table.ClearAnimEvents();
    chunky.ReadFolderChunk(EventFolder, 1);
    for (Chunky::ChunkHeader next; chunky.PeekNextChunk(next);)
    {
        if (next.GetID() == EventChunk && next.GetVersion() >= EventVersion)
        {
            table.AddAnimEvent(ReadAnimEvent(chunky));
        }
    }
    chunky.PopChunk();
}

void WriteAnimEvents(Chunky& chunky, const AnimEventTable& table)
{
    chunky.WriteFolderChunk(EventFolder, 1);
    for (size_t i = 0, count = table.GetAnimEventCount(); i < count; ++i)
    {
        const AnimEvent& event = table.GetAnimEvent(i);
        chunky.WriteDataChunk(EventChunk, EventVersion);
        dca::WriteKey(chunky, event.anim);
        chunky.WriteF32(event.time);
        dca::WriteKey(chunky, event.action);
        chunky.PopChunk();
        if (!event.condition.terms.empty())
        {
            event.condition.Save(chunky);
        }
    }
    chunky.PopChunk();
}

TriggerAnimEvent::TriggerAnimEvent(const AnimEventTable& events, const dca::ActionContainer& actions,
                                   dca::Context& context, dca::Data& data)
    : mEvents(events), mActions(actions), mContext(context), mData(data)
{}

void TriggerAnimEvent::FireAnimEvents(const PlayState& state, float from, float to)
{
    for (const AnimEvent& event : mEvents.GetEventsOf(state.anim->GetNameKey()))
    {
        if (event.time >= to)
        {
            return;
        }
        if (event.time >= from && event.condition.Evaluate(mData))
        {
            mActions.TriggerAction(event.action, mContext, &mData);
        }
    }
}

bool TriggerAnimEvent::OnStart(PlayState& state, PlayStateHandle handle)
{
    FireAnimEvents(state, AnimEvent::AtStart, StartWindowEnd);
    if (firesValuedStartEvents)
    {
        const dca::Context::TriggerScope trigger(mContext, handle.GetActionHandle(), true, nullptr);
        FireAnimEvents(state, AnimEvent::WhilePlaying, 0);
    }
    return true;
}

bool TriggerAnimEvent::OnFinish(PlayState& state)
{
    FireAnimEvents(state, AnimEvent::AtFinish, FinishWindowEnd);
    return true;
}

bool TriggerAnimEvent::OnRemove(PlayState& state, PlayStateHandle handle)
{
    FireAnimEvents(state, AnimEvent::AtRemoval, RemovalWindowEnd);
    mContext.KillActions(handle.GetActionHandle());
    return true;
}

bool TriggerAnimEvent::OnStep(PlayState& state, const PlayList::Step& step)
{
    const auto [low, high] = std::minmax(step.from, step.to);
    if (!firesTimedEvents || low == high)
    {
        return true;
    }
    // Only a loop gets across its end, and there the shorter way counts.
    const float duration = state.anim->GetDuration();
    if (state.mode == PlayLoop && high - low > state.GetSpan() - (high - low))
    {
        const auto [first, last] = std::minmax(state.start, state.end);
        FireAnimEvents(state, high, last < 1 ? last * duration : AnimEvent::AtFinish);
        FireAnimEvents(state, std::max(first * duration, 0.f), low);
    }
    else
    {
        FireAnimEvents(state, std::max(low, 0.f), std::min(high, AnimEvent::AtFinish));
    }
    return true;
}
}
