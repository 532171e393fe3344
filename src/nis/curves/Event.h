#pragma once

#include <cstdint>
#include <memory>

#include "kits/core/Dictionary.h"
#include "kits/fault/Fault.h"

class Chunky;

namespace NIS
{
/// Of all warnings about cinematics.
inline constexpr uint32_t WarningChannel = dbChannel("NIS");

/// Later events are put here: 32767 frames at 24 a second.
inline constexpr float LatestEventTime = 1365.2916f;

/// The names that only cinematics know: kinds of stream, keys and values of events.
Dictionary& GetKeyDictionary();

/// Numbers all events that are loaded or copied. Main thread.
namespace EventIdSource
{
uint32_t Take();
void Reset(); // the next one is 1
}

/// The numbers stand in files.
enum class EventKind : int32_t
{
    AnimCmd = 2,
    CameraCut,
    CurveKey,
    Bool,
    CameraFade,
    Trigger,
    Sound,
    Dialogue,
    SimTrigger,
    KeyValue,
    CameraCard,
    SimPointTrigger,
    Vesk,
    Explosion,
    Animation,
    AmbientLight,
    Movie,
    Fog
};

/// Something that happens at one time of a cinematic. The kinds stand in nis/curves/Events.h.
class Event
{
public:
    /// With the kind's defaults. Null for a number that is no kind.
    static std::unique_ptr<Event> Create(EventKind kind, uint32_t id, float time);

    /// Reads the next chunk, which must be of that kind, under a new id. Null, and nothing is read, for a
    /// kind that has no loader.
    static std::unique_ptr<Event> Load(EventKind kind, Chunky& in);

    Event(const Event&) = delete;
    virtual ~Event() = default;

    virtual EventKind GetKind() const = 0;

    /// All but id and time; nothing from an event of another kind.
    virtual void CopyFrom(const Event& other) = 0;
    virtual void Save(Chunky& out) const = 0;
    std::unique_ptr<Event> Clone(uint32_t newId) const;

    // Null for another kind.
    template<class T> T* As() { return GetKind() == T::Kind ? static_cast<T*>(this) : nullptr; }
    template<class T> const T* As() const { return const_cast<Event*>(this)->As<T>(); }

    uint32_t id = 0;
    float time = 0; // seconds

protected:
    Event() = default;
    Event& operator=(const Event&) { return *this; } // so that a kind's own copies its fields alone
};

/// What the kinds have in common.
template<class Derived, EventKind kind> class EventOf : public Event
{
public:
    static constexpr EventKind Kind = kind;

    /// With a new id.
    static std::unique_ptr<Derived> Make(float at)
    {
        return std::unique_ptr<Derived>(
            Create(kind, EventIdSource::Take(), at).release()->template As<Derived>());
    }

    EventKind GetKind() const override { return kind; }

    void CopyFrom(const Event& other) override
    {
        if (const Derived* source = other.As<Derived>(); source && source != this)
        {
            static_cast<Derived&>(*this) = *source;
        }
    }
};

/// The time of the nearest frame. Events happen then, not at their own time.
float FrameRoundedTime(float time, float framesPerSecond);

enum EventTiming
{
    BeforeWindow,
    InsideWindow, // from < frame time <= to
    AfterWindow
};
EventTiming ClassifyEventTime(float time, float from, float to, float framesPerSecond);
}
