#pragma once

#include <memory>
#include <span>
#include <vector>

#include "nis/curves/Events.h"

namespace NIS
{
/// Events of one kind in the order of their times; those of one time in the order in which they came.
class Channel
{
public:
    using Keys = std::span<const std::unique_ptr<Event>>;

    /// Times that differ by no more are one time.
    static constexpr float TimeTolerance = 0.0001f;

    explicit Channel(EventKind kind) : mKind(kind) {}
    virtual ~Channel() = default;

    EventKind GetKind() const { return mKind; }
    Keys GetKeys() const { return mKeys; }
    uint32_t GetKeyCount() const { return uint32_t(mKeys.size()); }

    /// Those with from < frame time <= to, found by bisection.
    Keys GetKeysInWindow(float from, float to, float framesPerSecond) const;

    /// Its index; -1, and the event is dropped, when its id is there already or its kind is another.
    virtual int AddKey(std::unique_ptr<Event> event);

    /// The keys alone, and only those of this channel's kind.
    void CopyFrom(const Channel& other, bool keepIds);
    virtual bool RemoveKey(uint32_t index);

    /// Exchanges contents and times; the ids stay where they are.
    bool SwapKeys(uint32_t a, uint32_t b);

    /// Its new index. It never passes a key of the same time.
    virtual uint32_t MoveKey(uint32_t index, float time);
    virtual bool SetKeyValue(uint32_t index, const Event& source);
    uint32_t SetKey(uint32_t index, float time, const Event& source);

    /// Takes out the keys that change nothing.
    virtual void Reduce() {}

    // -1 and null when there is none.
    int IndexOfId(uint32_t id) const;
    const Event* FindById(uint32_t id) const;
    int KeyAtTime(float time) const;
    static bool SameTime(const Event& a, const Event& b);

    virtual void Save(Chunky& out) const;

    /// Adds the keys of the chunk, under new ids.
    virtual void Load(Chunky& in);

protected:
    void SaveKeys(Chunky& out) const;
    void LoadKeys(Chunky& in, uint32_t count, EventKind stored);

    std::vector<std::unique_ptr<Event>> mKeys;

private:
    EventKind mKind;
    uint32_t mHighestId = 0; // that was ever here: a higher one needs no search
};

/// One number over time. Every change of a key brings the handles around it up to date.
class CurveChannel final : public Channel
{
public:
    explicit CurveChannel(float lowest = 0, float highest = 0)
        : Channel(EventKind::CurveKey), minValue(lowest), maxValue(highest)
    {}

    const EventCurveKey& GetKey(size_t index) const
    {
        return static_cast<const EventCurveKey&>(*mKeys[index]);
    }

    int AddKey(std::unique_ptr<Event> event) override;
    bool RemoveKey(uint32_t index) override;
    uint32_t MoveKey(uint32_t index, float time) override;
    bool SetKeyValue(uint32_t index, const Event& source) override;
    void Reduce() override;
    void Save(Chunky& out) const override;
    void Load(Chunky& in) override;

    /// Of the segments at both sides of that key.
    void UpdateTangents(uint32_t index);

    /// The middle key lies on the straight line between the others.
    static bool IsRedundant(const EventCurveKey& previous, const EventCurveKey& middle,
                            const EventCurveKey& next);

    bool bezierSegments = false; // the handles bend time too
    bool holdFirstValue = false;
    int32_t noValueBeforeFirstKey = 0, noValueAfterLastKey = 0; // not 0: minValue there
    float minValue, maxValue;

private:
    void ComputeSegmentTangents(uint32_t first);
};
}
