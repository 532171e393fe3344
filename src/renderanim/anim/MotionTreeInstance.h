#pragma once

#include <optional>
#include <vector>

#include "dca/ConditionCollection.h"
#include "renderanim/anim/MotionTree.h"
#include "renderanim/anim/PlayList.h"

namespace ra
{
/// Runs the motion tree of a model for one object: starts and fades out play states as the object's data
/// changes, on the thread that changes it. All that is given must outlive it.
class MotionTreeInstance : private dca::ConditionCollection
{
public:
    /// The tree is prepared and has entered its conditions into the collection. Animations are looked up by
    /// name in the bag, where a later file or a merged model may have replaced the one that the tree was read
    /// with.
    MotionTreeInstance(const MotionTree& tree, const dca::ConditionCollectionBP& conditions,
                       const ObjectBag& anims, dca::Data& data, PlayList& playList);

    /// Ends what runs, and plays what the data asks for now, at full weight. Nothing plays before.
    void Start();

    /// Until the next Start.
    void EndAll();

    /// Ends a node, given by its place, and all below it. It runs again after the next change, if it then
    /// should.
    void EndNode(uint32_t node, bool isImmediate);

    /// After each update of the play list: goes on where transitions and events have played out.
    void Update();
    void FetchForUpdate() const;

    bool IsRunning(uint32_t node) const { return mRunning.Get(node); }

private:
    /// A play state that the tree has started.
    struct Playing
    {
        PlayStateHandle handle;
        uint32_t node;          // a leaf; of a transition, its destination
        int32_t transition;     // -1 for a leaf's own animation
        bool isLeaving = false; // fades out
    };

    /// How a node that begins to run comes in.
    struct Entrance
    {
        float fade;
        std::optional<float> phase{}; // 0 to 1
    };

    void OnConditionChanged(dca::Context* context, dca::Data& data, int owner, bool holds) override;
    void OnConditionsUpdated(dca::Context* context, dca::Data& data) override;

    void ResetMotionTreeMasks();
    void Settle(float fade);
    void RunNode(uint32_t node, const Entrance& entrance);
    void RunAll(uint32_t node, const Entrance& entrance);
    void RunFirst(uint32_t node, const Entrance& entrance);
    void Switch(uint32_t parent, uint32_t from, uint32_t to);
    PlayState* Play(PlayParams params, uint32_t node, int32_t transition, float fade);
    void StartLeaf(uint32_t node, const Entrance& entrance);
    void EndRange(uint32_t first, uint32_t end, float fade);

    bool IsWaitingForTransition(uint32_t node) const;
    std::optional<float> GetPhase(uint32_t node);
    float GetSecondsLeft(PlayStateHandle handle);
    float GetSecondsLeftBelow(uint32_t node);
    void HandOver(uint32_t node, float seconds);
    void FinishTransitions();
    void FinishEvents();

    const MotionTree& mTree;
    const ObjectBag& mAnims;
    dca::Data& mData;
    PlayList& mPlayList;
    BitArray mNodeMask, mTransitionMask; // whose conditions hold
    BitArray mRunning;
    BitArray mFired; // nodes whose event has just happened
    std::vector<Playing> mPlaying;
    std::vector<uint32_t> mHeldByEvent; // nodes
    bool mIsStarted = false;
    bool mIsSettling = false, mIsUnsettled = false;
};
}
