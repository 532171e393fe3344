#include "renderanim/anim/MotionTreeInstance.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Prefetch.h"
#include "kits/fault/Rand.h"

namespace ra
{
namespace
{
constexpr uint32_t NoNode = ~0u;

// An animation that starts may run an action that changes the data again. Data that never comes to rest must
// not hang the game.
constexpr int MaxSettleRounds = 8;

// A short animation begins to fade out only in its last third, or it would never be seen whole.
constexpr float LongestFadeShare = 1.f / 3;
}

MotionTreeInstance::MotionTreeInstance(const MotionTree& tree, const dca::ConditionCollectionBP& conditions,
                                       const ObjectBag& anims, dca::Data& data, PlayList& playList)
    : ConditionCollection(conditions), mTree(tree), mAnims(anims), mData(data), mPlayList(playList),
      mRunning(uint32_t(tree.GetPlaces().size())), mFired(mRunning)
{
    ResetMotionTreeMasks();
    if (!tree.IsEmpty())
    {
        Bind(data);
    }
}

void MotionTreeInstance::ResetMotionTreeMasks()
{
    mNodeMask = mTree.nodeMask;
    mTransitionMask = mTree.transitionMask;
}

void MotionTreeInstance::Start()
{
    EndAll();
    // The tree's masks are those of a new object, and this one may have changed since.
    ResetMotionTreeMasks();
    for (uint32_t i = 0; i < mNodeMask.GetSize(); ++i)
    {
        mNodeMask.Set(i, mTree.GetPlaces()[i].node->condition.Evaluate(mData));
    }
    for (uint32_t i = 0; i < mTransitionMask.GetSize(); ++i)
    {
        mTransitionMask.Set(i, mTree.transitions[i].condition.Evaluate(mData));
    }
    mIsStarted = !mTree.IsEmpty();
    Settle(0);
}

void MotionTreeInstance::EndAll()
{
    mIsStarted = false;
    mHeldByEvent.clear();
    EndRange(0, mRunning.GetSize(), 0);
}

void MotionTreeInstance::EndNode(uint32_t node, bool isImmediate)
{
    if (node < mRunning.GetSize())
    {
        EndRange(node, mTree.GetPlaces()[node].end, isImmediate ? 0 : MotionTreeTransition::DefaultFade);
    }
}

void MotionTreeInstance::OnConditionChanged(dca::Context*, dca::Data&, int owner, bool holds)
{
    const auto node = uint32_t(owner);
    if (node >= mNodeMask.GetSize())
    {
        mTransitionMask.Set(node - mNodeMask.GetSize(), holds);
        return;
    }
    mNodeMask.Set(node, holds);
    if (holds && mIsStarted && mTree.GetPlaces()[node].node->condition.HasEvent())
    {
        mFired.Set(node, true);
        if (std::ranges::find(mHeldByEvent, node) == mHeldByEvent.end())
        {
            mHeldByEvent.push_back(node);
        }
    }
}

void MotionTreeInstance::OnConditionsUpdated(dca::Context*, dca::Data&)
{
    Settle(MotionTreeTransition::DefaultFade);

    // The end of an event is not reported, so a transition that waits for one is open for this change only.
    for (uint32_t i = 0; i < mTransitionMask.GetSize(); ++i)
    {
        if (mTransitionMask.Get(i) && mTree.transitions[i].condition.HasEvent())
        {
            mTransitionMask.Set(i, false);
        }
    }
}

void MotionTreeInstance::Settle(float fade)
{
    mIsUnsettled = true;
    if (mIsSettling)
    {
        return;
    }
    mIsSettling = true;
    for (int round = 0; round < MaxSettleRounds && mIsUnsettled && mIsStarted; ++round)
    {
        mIsUnsettled = false;
        RunNode(0, {fade});
    }
    mFired.SetRange(0, mFired.GetSize(), false);
    mIsSettling = false;
}

void MotionTreeInstance::RunNode(uint32_t node, const Entrance& entrance)
{
    if (IsWaitingForTransition(node))
    {
        return;
    }
    if (mFired.Get(node))
    {
        mFired.Set(node, false);
        EndRange(node, mTree.GetPlaces()[node].end, entrance.fade);
    }
    const bool wasRunning = mRunning.Get(node);
    mRunning.Set(node, true);
    switch (mTree.GetPlaces()[node].node->type)
    {
    case MotionTreeNode::Leaf:
        if (!wasRunning)
        {
            StartLeaf(node, entrance);
        }
        break;
    case MotionTreeNode::First:
        RunFirst(node, entrance);
        break;
    case MotionTreeNode::All:
        RunAll(node, entrance);
        break;
    }
}

void MotionTreeInstance::RunAll(uint32_t node, const Entrance& entrance)
{
    const std::span<const MotionTree::Place> places = mTree.GetPlaces();
    for (uint32_t child = node + 1; child < places[node].end; child = places[child].end)
    {
        if (mNodeMask.Get(child))
        {
            RunNode(child, entrance);
        }
        else if (mRunning.Get(child))
        {
            EndRange(child, places[child].end, entrance.fade);
        }
    }
}

void MotionTreeInstance::RunFirst(uint32_t node, const Entrance& entrance)
{
    const std::span<const MotionTree::Place> places = mTree.GetPlaces();
    uint32_t wanted = NoNode, running = NoNode;
    for (uint32_t child = node + 1; child < places[node].end; child = places[child].end)
    {
        wanted = wanted == NoNode && mNodeMask.Get(child) ? child : wanted;
        running = mRunning.Get(child) ? child : running;
    }
    if (wanted == NoNode)
    {
        if (running != NoNode)
        {
            EndRange(node + 1, places[node].end, entrance.fade);
        }
    }
    else if (running == NoNode || running == wanted)
    {
        RunNode(wanted, entrance);
    }
    else
    {
        Switch(node, running, wanted);
    }
}

void MotionTreeInstance::Switch(uint32_t parent, uint32_t from, uint32_t to)
{
    const std::span<const MotionTree::Place> places = mTree.GetPlaces();
    const MotionTree::TransitionList transitions =
        mTree.CollectTransitions(mTransitionMask, places[from].node->name, places[to].node->name);
    const MotionTreeTransition* transition =
        transitions.IsEmpty() ? nullptr : &mTree.transitions[transitions[0]];
    const Entrance entrance{transition ? transition->timing[0] : MotionTreeTransition::DefaultFade,
                            places[parent].node->flag ? GetPhase(from) : std::nullopt};

    // What is still fading out from earlier changes is timed anew too, so that the weights add up to one.
    EndRange(parent + 1, places[parent].end, entrance.fade);
    if (transition)
    {
        PlayParams params = transition->play;
        params.mode = PlayOnce;
        if (Play(params, to, int32_t(transitions[0]), entrance.fade))
        {
            mRunning.Set(to, true);
            return;
        }
    }
    RunNode(to, entrance);
}

PlayState* MotionTreeInstance::Play(PlayParams params, uint32_t node, int32_t transition, float fade)
{
    if (const Anim* current = FindAnim(mAnims, GetPlayStateAnimName(params)))
    {
        params.anim = current;
    }
    const MotionTree::Place& place = mTree.GetPlaces()[node];
    PlayStateHandle handle;
    PlayState* state = mPlayList.Play(params, place.weight, handle, place.priority);
    if (state)
    {
        state->FadeIn(
            params.mode == PlayOnce ? std::min(fade, GetPlayStateDuration(*state) * LongestFadeShare) : fade);
        mPlaying.push_back({handle, node, transition});
    }
    return state;
}

void MotionTreeInstance::StartLeaf(uint32_t node, const Entrance& entrance)
{
    const MotionTreeNode& leaf = *mTree.GetPlaces()[node].node;
    PlayState* state = Play(leaf.play, node, -1, entrance.fade);
    if (!state || state->mode != PlayLoop || leaf.play.variableMode == VariableTime)
    {
        return;
    }
    if (entrance.phase)
    {
        state->SetTime(*entrance.phase * state->GetSpan());
    }
    else if (leaf.flag)
    {
        state->SetTime(float(Crt::Rand()) / Crt::RandMax * state->GetSpan());
    }
}

void MotionTreeInstance::EndRange(uint32_t first, uint32_t end, float fade)
{
    mRunning.SetRange(first, end, false);
    // By position and from the back: removing a state runs actions.
    for (size_t i = mPlaying.size(); i-- > 0;)
    {
        if (i >= mPlaying.size() || mPlaying[i].node < first || mPlaying[i].node >= end)
        {
            continue;
        }
        const PlayStateHandle handle = mPlaying[i].handle;
        PlayState* state = mPlayList.Find(handle);
        if (state && state->fade > 0 && fade > 0)
        {
            mPlaying[i].isLeaving = true;
            state->FadeOut(fade);
            continue;
        }
        // At once, or the states of an object that is out of sight and never updated would pile up.
        mPlaying.erase(mPlaying.begin() + ptrdiff_t(i));
        mPlayList.RemovePlayState(handle);
    }
}

bool MotionTreeInstance::IsWaitingForTransition(uint32_t node) const
{
    return std::ranges::any_of(mPlaying, [=](const Playing& playing) {
        return playing.node == node && playing.transition >= 0 && !playing.isLeaving;
    });
}

std::optional<float> MotionTreeInstance::GetPhase(uint32_t node)
{
    for (const Playing& playing : mPlaying)
    {
        const bool isBelow = playing.node >= node && playing.node < mTree.GetPlaces()[node].end;
        const PlayState* state = isBelow && !playing.isLeaving ? mPlayList.Find(playing.handle) : nullptr;
        if (state && state->mode == PlayLoop && state->GetSpan() > 0)
        {
            return state->time / state->GetSpan();
        }
    }
    return std::nullopt;
}

/// The largest number while it is too early to fade the state out.
float MotionTreeInstance::GetSecondsLeft(PlayStateHandle handle)
{
    const PlayState* state = mPlayList.Find(handle);
    if (!state)
    {
        return 0;
    }
    const float left = state->GetSpan() - state->time;
    return state->speed > 0 && left <= state->GetSpan() * LongestFadeShare ? left / state->speed : FLT_MAX;
}

float MotionTreeInstance::GetSecondsLeftBelow(uint32_t node)
{
    float left = 0;
    for (const Playing& playing : mPlaying)
    {
        if (!playing.isLeaving && playing.node >= node && playing.node < mTree.GetPlaces()[node].end)
        {
            left = std::max(left, playing.transition >= 0 ? FLT_MAX : GetSecondsLeft(playing.handle));
        }
    }
    return left;
}

/// Fades out what the node plays, and fades in what should run now, in the same time.
void MotionTreeInstance::HandOver(uint32_t node, float seconds)
{
    mIsSettling = true; // what the removed states set off waits for the call below
    EndRange(node, mTree.GetPlaces()[node].end, seconds);
    mIsSettling = false;
    Settle(seconds);
}

void MotionTreeInstance::FinishTransitions()
{
    for (size_t i = 0; i < mPlaying.size(); ++i)
    {
        const Playing playing = mPlaying[i];
        if (playing.transition < 0 || playing.isLeaving)
        {
            continue;
        }
        const float left = GetSecondsLeft(playing.handle);
        if (left <= std::max(mTree.transitions[size_t(playing.transition)].timing[1], 0.f))
        {
            HandOver(playing.node, left);
        }
    }
}

void MotionTreeInstance::FinishEvents()
{
    for (size_t i = 0; i < mHeldByEvent.size(); ++i)
    {
        const uint32_t node = mHeldByEvent[i];
        if (const float left = GetSecondsLeftBelow(node); left <= MotionTreeTransition::DefaultFade)
        {
            mHeldByEvent.erase(mHeldByEvent.begin() + ptrdiff_t(i--));
            mNodeMask.Set(node, false);
            HandOver(node, left);
        }
    }
}

void MotionTreeInstance::FetchForUpdate() const
{
    Prefetch(mPlaying.data(), mPlaying.size() * sizeof(Playing));
}

void MotionTreeInstance::Update()
{
    FinishTransitions();
    FinishEvents();
    std::erase_if(mPlaying, [this](const Playing& playing) { return !mPlayList.Find(playing.handle); });
}
}
