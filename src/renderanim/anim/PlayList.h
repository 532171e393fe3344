#pragma once

#include <climits>
#include <memory>
#include <vector>

#include "renderanim/anim/PlayState.h"

namespace ra
{
/// The animations that one object plays, in the order in which they take their share of the pose: the highest
/// priority first, among equals the newest. Used by one thread at a time. Observers and modifiers may start
/// and stop states, and add and remove observers.
class PlayList
{
public:
    /// Of animations that are started directly: they cover what the motion tree plays.
    static constexpr int TopPriority = INT_MAX;

    /// Positions in the animation, before and after an update.
    struct Step
    {
        float from, to;
    };

    class PlayStateUpdate
    {
    public:
        virtual ~PlayStateUpdate() = default;
        virtual bool OnStart(PlayState& state, PlayStateHandle handle) = 0;
        virtual bool OnFinish(PlayState& state) = 0; // not for a state that was stopped
        virtual bool OnRemove(PlayState& state, PlayStateHandle handle) = 0;
        virtual bool OnStep(PlayState& state, const Step& step) = 0;
    };

    class ModifierFactory
    {
    public:
        virtual ~ModifierFactory() = default;

        /// Null when the parameters ask for none.
        virtual std::unique_ptr<PlayState::Modifier> Create(const PlayParams& params) = 0;
    };

    /// Both must outlive the list. The context may be null.
    PlayList(const RunTimeStruct::Layout& pose, const AnimContext* context);

    /// Tells no observer; TearDown does.
    ~PlayList();
    PlayList(const PlayList&) = delete;
    PlayList& operator=(const PlayList&) = delete;

    /// True when the pose may have changed since the last update.
    bool Update(float seconds);

    /// Asks for the memory that Update reads, with 3, then 2 and 1: each time for what lies behind the last.
    void FetchForUpdate(int updatesBefore) const;

    /// Null, and the invalid handle, without an animation. The state is valid until the next update.
    PlayState* Play(const PlayParams& params, float weight, PlayStateHandle& handle,
                    int priority = TopPriority);

    /// It leaves with the next update.
    void StopPlayState(PlayStateHandle handle);

    /// It leaves now, unless the list is in the middle of telling its observers.
    void RemovePlayState(PlayStateHandle handle);

    /// Null once the state has left.
    PlayState* Find(PlayStateHandle handle);

    // In blending order.
    size_t GetCount() const { return mEntries.size(); }
    const PlayState& GetState(size_t index) const { return *mEntries[index].state; }

    void AddObserver(PlayStateUpdate* observer);
    void RemoveObserver(PlayStateUpdate* observer);
    void SetModifierFactory(std::unique_ptr<ModifierFactory> factory) { mFactory = std::move(factory); }

    /// Removes all states as an update would after they were stopped.
    void TearDown();

    /// The same, and drops the factory.
    void Clear();

private:
    struct Entry
    {
        PlayStateHandle handle;
        int priority;
        uint32_t update; // the last one that it had, or in which it began
        std::unique_ptr<PlayState> state;
    };

    template<class Call> void TellObservers(const Call& call);
    bool Advance(PlayState& state, float seconds);
    void Remove(PlayStateHandle handle);
    void RemoveEnded();

    const RunTimeStruct::Layout& mPose;
    const AnimContext* mContext;
    std::vector<Entry, PoolAllocator<Entry, GetAnimDynamicPool>> mEntries;
    std::vector<PlayStateUpdate*> mObservers; // null: removed while they were being told
    std::unique_ptr<ModifierFactory> mFactory;
    uint32_t mSerial = 0, mUpdate = 0;
    int mBusy = 0; // calls that hold a state and have handed over to foreign code
    bool mHasChanged = true;
};
}
