#include "renderanim/anim/PlayList.h"

#include <algorithm>

#include "kits/calc/Prefetch.h"

namespace ra
{
namespace
{
// A fade that is timed to end with its animation may reach 0 a rounding error earlier.
constexpr float EndTolerance = 0.001f; // seconds

bool HasEnded(const PlayState& state)
{
    return state.state == PlayState::Stopping || state.state == PlayState::Done;
}

/// False when none is left to move the state.
bool RunModifiers(PlayState& state, float seconds)
{
    for (std::unique_ptr<PlayState::Modifier>* link = &state.modifiers; *link;)
    {
        if ((*link)->Update(state, seconds))
        {
            link = &(*link)->next;
        }
        else
        {
            *link = std::move((*link)->next);
        }
    }
    return state.modifiers != nullptr;
}

void AdvanceFade(PlayState& state, float seconds)
{
    if (state.fadeRate == 0)
    {
        return;
    }
    state.fade = std::clamp(state.fade + state.fadeRate * seconds, 0.f, 1.f);
    if (state.fadeRate > 0 && state.fade == 1)
    {
        state.fadeRate = 0;
    }
    else if (state.fadeRate < 0 && state.fade == 0 && state.state != PlayState::Done)
    {
        const bool isAtEnd = state.mode == PlayOnce && state.GetSpan() - state.time < EndTolerance;
        state.state = isAtEnd ? PlayState::Done : PlayState::Stopping;
    }
}
}

PlayList::PlayList(const RunTimeStruct::Layout& pose, const AnimContext* context)
    : mPose(pose), mContext(context)
{}

PlayList::~PlayList() = default;

template<class Call> void PlayList::TellObservers(const Call& call)
{
    ++mBusy;
    for (size_t i = 0; i < mObservers.size(); ++i)
    {
        if (mObservers[i])
        {
            call(*mObservers[i]);
        }
    }
    --mBusy;
}

bool PlayList::Advance(PlayState& state, float seconds)
{
    const float from = state.position, oldShare = state.weight * state.fade;
    state.state = PlayState::Playing;
    if (!RunModifiers(state, seconds) && !HasEnded(state))
    {
        state.SetTime(state.time + state.speed * seconds);
    }
    AdvanceFade(state, seconds);
    const Step step{from, state.position};
    TellObservers([&](PlayStateUpdate& observer) { observer.OnStep(state, step); });
    return state.position != from || state.weight * state.fade != oldShare || state.anim->UsesContext();
}

void PlayList::FetchForUpdate(int updatesBefore) const
{
    if (updatesBefore == 3)
    {
        Prefetch(mEntries.data(), mEntries.size() * sizeof(Entry));
        Prefetch(mObservers.data(), 1);
        return;
    }
    for (const Entry& entry : mEntries)
    {
        if (updatesBefore == 2)
        {
            Prefetch(entry.state.get(), sizeof(PlayState));
        }
        else
        {
            Prefetch(entry.state->modifiers.get(), 1);
        }
    }
}

bool PlayList::Update(float seconds)
{
    ++mUpdate;
    ++mBusy;
    // What is started meanwhile shifts the others back, so an entry may come by twice.
    for (size_t i = 0; i < mEntries.size(); ++i)
    {
        Entry& entry = mEntries[i];
        if (entry.update != mUpdate && !HasEnded(*entry.state))
        {
            entry.update = mUpdate;
            const bool hasMoved = Advance(*entry.state, seconds);
            mHasChanged = mHasChanged || hasMoved;
        }
    }
    --mBusy;
    RemoveEnded();
    if (mBusy == 0)
    {
        std::erase(mObservers, nullptr);
    }
    return std::exchange(mHasChanged, false);
}

void PlayList::Remove(PlayStateHandle handle)
{
    const auto found = std::ranges::find(mEntries, handle, &Entry::handle);
    const std::unique_ptr<PlayState> state = std::move(found->state);
    mEntries.erase(found);
    mHasChanged = true;
    if (state->state == PlayState::Done)
    {
        TellObservers([&](PlayStateUpdate& observer) { observer.OnFinish(*state); });
    }
    TellObservers([&](PlayStateUpdate& observer) { observer.OnRemove(*state, handle); });
}

void PlayList::RemoveEnded()
{
    // Only states from before: the end of one may start and stop the next without end.
    const uint32_t newest = mSerial;
    while (mBusy == 0)
    {
        const auto ended = std::ranges::find_if(mEntries, [=](const Entry& entry) {
            return HasEnded(*entry.state) && entry.handle.serial <= newest;
        });
        if (ended == mEntries.end())
        {
            return;
        }
        Remove(ended->handle);
    }
}

PlayState* PlayList::Play(const PlayParams& params, float weight, PlayStateHandle& handle, int priority)
{
    handle = {};
    if (!params.anim)
    {
        return nullptr;
    }
    auto owned = std::make_unique<PlayState>();
    PlayState& state = *owned;
    state.anim = params.anim;
    state.context = mContext;
    state.channelMap = params.anim->GetChannelRemap(mPose);
    state.mode = params.mode;
    state.speed = params.rate;
    state.start = params.start;
    state.end = params.end;
    state.position = params.start * params.anim->GetDuration();
    state.weight = weight * params.weight;
    state.floor = params.floor;
    if (mFactory)
    {
        state.modifiers = mFactory->Create(params);
        RunModifiers(state, 0); // the first frame already shows what the variable says
    }

    const PlayStateHandle started{++mSerial};
    const auto place =
        std::ranges::find_if(mEntries, [=](const Entry& entry) { return entry.priority <= priority; });
    mEntries.insert(place, {started, priority, mUpdate, std::move(owned)});
    mHasChanged = true;
    handle = started;
    TellObservers([&](PlayStateUpdate& observer) { observer.OnStart(state, started); });
    return &state;
}

void PlayList::StopPlayState(PlayStateHandle handle)
{
    if (PlayState* state = Find(handle); state && state->state != PlayState::Done)
    {
        state->state = PlayState::Stopping;
    }
}

void PlayList::RemovePlayState(PlayStateHandle handle)
{
    StopPlayState(handle);
    if (mBusy == 0 && Find(handle))
    {
        Remove(handle);
    }
}

PlayState* PlayList::Find(PlayStateHandle handle)
{
    const auto found = std::ranges::find(mEntries, handle, &Entry::handle);
    return found == mEntries.end() ? nullptr : found->state.get();
}

void PlayList::AddObserver(PlayStateUpdate* observer)
{
    mObservers.push_back(observer);
}

void PlayList::RemoveObserver(PlayStateUpdate* observer)
{
    std::ranges::replace(mObservers, observer, nullptr);
}

void PlayList::TearDown()
{
    for (const Entry& entry : mEntries)
    {
        StopPlayState(entry.handle);
    }
    RemoveEnded();
    mHasChanged = true;
}

void PlayList::Clear()
{
    TearDown();
    mFactory.reset();
}
}
