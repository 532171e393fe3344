#include "nis/curves/Event.h"

#include <algorithm>
#include <cmath>

#include "nis/curves/Events.h"

namespace NIS
{
namespace
{
uint32_t nextEventId = 1;

struct EventType
{
    EventKind kind;
    std::unique_ptr<Event> (*create)();
    void (*read)(Event&, Chunky&); // null: it has no loader
};

template<class T> constexpr EventType TypeOf()
{
    EventType type{T::Kind, []() -> std::unique_ptr<Event> { return std::make_unique<T>(); }, nullptr};
    if constexpr (requires(T event, Chunky& in) { event.Read(in); })
    {
        type.read = [](Event& event, Chunky& in) { static_cast<T&>(event).Read(in); };
    }
    return type;
}

constexpr EventType EventTypes[] = {
    TypeOf<EventAnimCmd>(),      TypeOf<EventCameraCut>(),  TypeOf<EventCurveKey>(),
    TypeOf<EventBool>(),         TypeOf<EventCameraFade>(), TypeOf<EventTrigger>(),
    TypeOf<EventSound>(),        TypeOf<EventDialogue>(),   TypeOf<EventSimTrigger>(),
    TypeOf<EventKeyValue>(),     TypeOf<EventCameraCard>(), TypeOf<EventSimPointTrigger>(),
    TypeOf<EventVesk>(),         TypeOf<EventExplosion>(),  TypeOf<EventAnimation>(),
    TypeOf<EventAmbientLight>(), TypeOf<EventMovie>(),      TypeOf<EventFog>()};

const EventType* FindEventType(EventKind kind)
{
    const EventType* type = std::ranges::find(EventTypes, kind, &EventType::kind);
    return type == std::end(EventTypes) ? nullptr : type;
}
}

Dictionary& GetKeyDictionary()
{
    static Dictionary names(true);
    return names;
}

uint32_t EventIdSource::Take()
{
    return nextEventId++;
}

void EventIdSource::Reset()
{
    nextEventId = 1;
}

std::unique_ptr<Event> Event::Create(EventKind kind, uint32_t id, float time)
{
    const EventType* type = FindEventType(kind);
    if (!type)
    {
        return nullptr;
    }
    std::unique_ptr<Event> event = type->create();
    event->id = id;
    event->time = std::min(time, LatestEventTime);
    return event;
}

std::unique_ptr<Event> Event::Load(EventKind kind, Chunky& in)
{
    const EventType* type = FindEventType(kind);
    if (!type || !type->read)
    {
        return nullptr;
    }
    std::unique_ptr<Event> event = type->create();
    type->read(*event, in);
    event->id = EventIdSource::Take();
    event->time = std::min(event->time, LatestEventTime);
    return event;
}

std::unique_ptr<Event> Event::Clone(uint32_t newId) const
{
    std::unique_ptr<Event> copy = Create(GetKind(), newId, 0);
    copy->time = time;
    copy->CopyFrom(*this);
    return copy;
}

float FrameRoundedTime(float time, float framesPerSecond)
{
    return framesPerSecond > 0 ? std::floor(time * framesPerSecond + 0.5f) / framesPerSecond : time;
}

EventTiming ClassifyEventTime(float time, float from, float to, float framesPerSecond)
{
    const float frameTime = FrameRoundedTime(time, framesPerSecond);
    if (frameTime <= from)
    {
        return BeforeWindow;
    }
    return frameTime > to ? AfterWindow : InsideWindow;
}
}
