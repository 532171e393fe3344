#include "nis/curves/Channel.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"

namespace NIS
{
namespace
{
constexpr uint32_t EventChannelFolder = dbChannel("CHNL"), CurveChannelFolder = dbChannel("CUCH");
constexpr uint32_t ChannelHead = dbChannel("HEAD"), ChannelVersion = 2000;

constexpr float FreeHandleShare = 0.3f;     // of the segment's chord
constexpr float RedundantDeviation = 0.01f; // from the straight line

float TimeOfKey(const std::unique_ptr<Event>& key)
{
    return key->time;
}

Math::Vector2f ScaleHandle(const Math::Vector2f& handle, const Math::Vector2f& whenZero, float length)
{
    const float present = Math::Length(handle);
    return (present > 0 ? handle / present : whenZero) * length;
}
}

Channel::Keys Channel::GetKeysInWindow(float from, float to, float framesPerSecond) const
{
    const auto frameTime = [&](const std::unique_ptr<Event>& key) {
        return FrameRoundedTime(key->time, framesPerSecond);
    };
    const auto first = std::ranges::upper_bound(mKeys, from, {}, frameTime);
    return {first, std::ranges::upper_bound(first, mKeys.end(), to, {}, frameTime)};
}

int Channel::AddKey(std::unique_ptr<Event> event)
{
    if (!event || event->GetKind() != mKind || (event->id <= mHighestId && IndexOfId(event->id) >= 0))
    {
        return -1;
    }
    mHighestId = std::max(mHighestId, event->id);
    const auto place = std::ranges::upper_bound(mKeys, event->time, {}, TimeOfKey);
    const int index = int(place - mKeys.begin());
    mKeys.insert(place, std::move(event));
    return index;
}

void Channel::CopyFrom(const Channel& other, bool keepIds)
{
    std::vector<std::unique_ptr<Event>> copies;
    for (const std::unique_ptr<Event>& key : other.mKeys)
    {
        if (key->GetKind() == mKind)
        {
            copies.push_back(key->Clone(keepIds ? key->id : EventIdSource::Take()));
            mHighestId = std::max(mHighestId, copies.back()->id);
        }
    }
    mKeys = std::move(copies);
}

bool Channel::RemoveKey(uint32_t index)
{
    if (index >= mKeys.size())
    {
        return false;
    }
    mKeys.erase(mKeys.begin() + index);
    return true;
}

bool Channel::SwapKeys(uint32_t a, uint32_t b)
{
    if (a == b || a >= mKeys.size() || b >= mKeys.size())
    {
        return false;
    }
    std::swap(mKeys[a], mKeys[b]);
    std::swap(mKeys[a]->id, mKeys[b]->id);
    return true;
}

uint32_t Channel::MoveKey(uint32_t index, float time)
{
    if (index >= mKeys.size() || mKeys[index]->time == time)
    {
        return index;
    }
    mKeys[index]->time = time;
    for (; index + 1 < mKeys.size() && mKeys[index + 1]->time < time; ++index)
    {
        std::swap(mKeys[index], mKeys[index + 1]);
    }
    for (; index > 0 && mKeys[index - 1]->time > time; --index)
    {
        std::swap(mKeys[index], mKeys[index - 1]);
    }
    return index;
}

bool Channel::SetKeyValue(uint32_t index, const Event& source)
{
    if (index >= mKeys.size())
    {
        return false;
    }
    mKeys[index]->CopyFrom(source);
    return true;
}

uint32_t Channel::SetKey(uint32_t index, float time, const Event& source)
{
    index = MoveKey(index, time);
    SetKeyValue(index, source);
    return index;
}

int Channel::IndexOfId(uint32_t id) const
{
    const auto found = std::ranges::find(mKeys, id, &Event::id);
    return found == mKeys.end() ? -1 : int(found - mKeys.begin());
}

const Event* Channel::FindById(uint32_t id) const
{
    const int index = IndexOfId(id);
    return index < 0 ? nullptr : mKeys[index].get();
}

int Channel::KeyAtTime(float time) const
{
    const int next = int(std::ranges::lower_bound(mKeys, time, {}, TimeOfKey) - mKeys.begin());
    for (const int index : {next, next - 1})
    {
        if (index >= 0 && index < int(mKeys.size()) && std::abs(mKeys[index]->time - time) <= TimeTolerance)
        {
            return index;
        }
    }
    return -1;
}

bool Channel::SameTime(const Event& a, const Event& b)
{
    return std::abs(a.time - b.time) <= TimeTolerance;
}

void Channel::Save(Chunky& out) const
{
    out.WriteFolderChunk(EventChannelFolder, ChannelVersion);
    out.WriteDataChunk(ChannelHead, ChannelVersion);
    out.WriteU32(GetKeyCount());
    out.WriteI32(int32_t(mKind));
    out.PopChunk();
    SaveKeys(out);
    out.PopChunk();
}

void Channel::Load(Chunky& in)
{
    in.ReadFolderChunk(EventChannelFolder, ChannelVersion);
    in.ReadDataChunk(ChannelHead, ChannelVersion);
    const uint32_t count = in.ReadU32();
    const auto stored = EventKind(in.ReadI32());
    in.PopChunk();
    LoadKeys(in, count, stored);
    in.PopChunk();
}

void Channel::SaveKeys(Chunky& out) const
{
    for (const std::unique_ptr<Event>& key : mKeys)
    {
        key->Save(out);
    }
}

/// Keys of another kind are left unread: executors rely on the channel's kind.
void Channel::LoadKeys(Chunky& in, uint32_t count, EventKind stored)
{
    for (uint32_t i = 0; i < count && stored == mKind; ++i)
    {
        std::unique_ptr<Event> key = Event::Load(stored, in);
        if (!key)
        {
            return;
        }
        AddKey(std::move(key));
    }
}

int CurveChannel::AddKey(std::unique_ptr<Event> event)
{
    const int index = Channel::AddKey(std::move(event));
    if (index >= 0)
    {
        UpdateTangents(index);
    }
    return index;
}

bool CurveChannel::RemoveKey(uint32_t index)
{
    const bool isRemoved = Channel::RemoveKey(index);
    if (isRemoved && index > 0 && index < mKeys.size())
    {
        UpdateTangents(index - 1);
    }
    return isRemoved;
}

uint32_t CurveChannel::MoveKey(uint32_t index, float time)
{
    index = Channel::MoveKey(index, time);
    if (index < mKeys.size())
    {
        for (const uint32_t near : {index, index - 1, index + 1}) // out of range is nothing
        {
            UpdateTangents(near);
        }
    }
    return index;
}

bool CurveChannel::SetKeyValue(uint32_t index, const Event& source)
{
    const bool isSet = Channel::SetKeyValue(index, source);
    UpdateTangents(index);
    return isSet;
}

void CurveChannel::UpdateTangents(uint32_t index)
{
    if (index >= mKeys.size())
    {
        return;
    }
    if (index > 0)
    {
        ComputeSegmentTangents(index - 1);
    }
    if (index + 1 < mKeys.size())
    {
        ComputeSegmentTangents(index);
    }
}

void CurveChannel::ComputeSegmentTangents(uint32_t first)
{
    auto& from = static_cast<EventCurveKey&>(*mKeys[first]);
    auto& to = static_cast<EventCurveKey&>(*mKeys[first + 1]);
    const Math::Vector2f chord{to.time - from.time, to.value - from.value};
    const float length = FreeHandleShare * Math::Length(chord);

    if (from.outMode == EventCurveKey::Free && length > 0)
    {
        from.outTangent = ScaleHandle(from.outTangent, {1, 0}, length);
    }
    else if (from.outMode == EventCurveKey::Linear)
    {
        from.outTangent = chord;
    }
    else if (from.outMode == EventCurveKey::Zero)
    {
        from.outTangent = {0, 0};
    }

    if (to.inMode == EventCurveKey::Free && length > 0)
    {
        to.inTangent = ScaleHandle(to.inTangent, {-1, 0}, length);
    }
    else if (to.inMode == EventCurveKey::Linear)
    {
        to.inTangent = -chord;
    }
}

bool CurveChannel::IsRedundant(const EventCurveKey& previous, const EventCurveKey& middle,
                               const EventCurveKey& next)
{
    for (const uint32_t mode : {previous.outMode, middle.inMode, middle.outMode, next.inMode})
    {
        if (mode != EventCurveKey::Linear)
        {
            return false;
        }
    }
    const float span = next.time - previous.time;
    const float onLine = MathPrim::Lerpf(previous.value, next.value, (middle.time - previous.time) / span);
    return span >= 0 && !(std::abs(middle.value - onLine) > RedundantDeviation);
}

void CurveChannel::Reduce()
{
    std::vector<bool> isDropped(mKeys.size());
    size_t kept = 0, candidate = 0; // the first key is never a candidate, so 0 is none
    for (size_t i = 1; i < mKeys.size(); ++i)
    {
        if (SameTime(GetKey(i), GetKey(kept)) && GetKey(i).value == GetKey(kept).value)
        {
            isDropped[std::exchange(kept, i)] = true;
            continue;
        }
        if (candidate != 0 && IsRedundant(GetKey(kept), GetKey(candidate), GetKey(i)))
        {
            isDropped[candidate] = true;
        }
        else if (candidate != 0)
        {
            kept = candidate;
        }
        candidate = i;
    }
    dbTimeStampedTracefAux("%d Keyframes of %d are redundant\n", int(std::ranges::count(isDropped, true)),
                           int(mKeys.size()));

    for (size_t i = 0; i < mKeys.size(); ++i)
    {
        if (isDropped[i])
        {
            mKeys[i].reset();
        }
    }
    std::erase(mKeys, nullptr);
    for (uint32_t i = 0; i < mKeys.size(); ++i)
    {
        UpdateTangents(i);
    }
}

void CurveChannel::Save(Chunky& out) const
{
    out.WriteFolderChunk(CurveChannelFolder, ChannelVersion);
    out.WriteDataChunk(ChannelHead, ChannelVersion);
    out.WriteU32(GetKeyCount());
    out.WriteI32(int32_t(GetKind()));
    out.WriteBool(bezierSegments);
    out.WriteBool(holdFirstValue);
    out.WriteI32(noValueBeforeFirstKey);
    out.WriteI32(noValueAfterLastKey);
    out.PopChunk();
    SaveKeys(out);
    out.PopChunk();
}

void CurveChannel::Load(Chunky& in)
{
    in.ReadFolderChunk(CurveChannelFolder, ChannelVersion);
    in.ReadDataChunk(ChannelHead, ChannelVersion);
    const uint32_t count = in.ReadU32();
    const auto stored = EventKind(in.ReadI32());
    bezierSegments = in.ReadBool();
    holdFirstValue = in.ReadBool();
    noValueBeforeFirstKey = in.ReadI32();
    noValueAfterLastKey = in.ReadI32();
    in.PopChunk();
    LoadKeys(in, count, stored);
    in.PopChunk();
}
}
