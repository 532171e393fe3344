#include "simvis/dispatch/AnimatorDispatch.h"

#include <algorithm>

#include "kits/calc/Camera.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "simvis/AnimatorVisual.h"
#include "viz/Manager.h"

namespace
{
using Listener = AnimatorDispatchListener;

constexpr const char* RecorderName = "NIS";

std::unique_ptr<AnimatorDispatch> theDispatch;
}

bool AnimatorDispatch::Create()
{
    if (theDispatch)
    {
        return false;
    }
    theDispatch.reset(new AnimatorDispatch);
    return true;
}

AnimatorDispatch* AnimatorDispatch::Get()
{
    return theDispatch.get();
}

void AnimatorDispatch::Destroy()
{
    theDispatch.reset();
}

AnimatorDispatch::~AnimatorDispatch()
{
    for (NamedListener& entry : mListeners)
    {
        entry.listener.reset();
    }
}

template<class Call, class... A> void AnimatorDispatch::Tell(Call call, const A&... arguments)
{
    AssertMainThread();
    for (size_t i = 0; i < mListeners.size(); ++i)
    {
        (*mListeners[i].listener.*call)(arguments...);
    }
}

template<class Call, class... A>
void AnimatorDispatch::TellOfVisual(Call call, VisualId id, const A&... arguments)
{
    if (Visual* visual = GetVisual(id))
    {
        Tell(call, id, visual, arguments...);
    }
}

// Listeners -------------------------------------------------------------------------------------------------

void AnimatorDispatch::AddListener(const char* name, std::unique_ptr<Listener>&& listener)
{
    if (!listener)
    {
        return;
    }
    if (std::ranges::find(mListeners, name, &NamedListener::name) != mListeners.end())
    {
        dbTimeStampedTracefAux("AnimatorDispatch::AddListener - listener '%s' already added.\n", name);
        return;
    }
    mListeners.push_back({name, std::move(listener)});
}

Listener* AnimatorDispatch::GetNISListener() const
{
    const auto found = std::ranges::find(mListeners, RecorderName, &NamedListener::name);
    return found == mListeners.end() ? nullptr : found->listener.get();
}

bool AnimatorDispatch::RemoveNISListener()
{
    return std::erase_if(mListeners, [](const NamedListener& entry) { return entry.name == RecorderName; }) >
           0;
}

// Visuals ---------------------------------------------------------------------------------------------------

VisualId AnimatorDispatch::AddVisual(Viz::Object* object, const char* name)
{
    AssertMainThread();
    auto* visual = dynamic_cast<Visual*>(object);
    if (!visual)
    {
        dbFatalfAux("Viz::Object type not derived through Visual class.");
    }
    const VisualId id = mNextId++;
    mVisuals[id] = {visual, dynamic_cast<AnimatorVisual*>(visual)};
    for (size_t i = 0; i < mListeners.size(); ++i)
    {
        Listener& listener = *mListeners[i].listener;
        if (name)
        {
            listener.VisualAdded(id, visual, name);
        }
        else
        {
            listener.VisualAdded(id, visual);
        }
    }
    return id;
}

VisualId AnimatorDispatch::LoadVisual(Chunky& in)
{
    Chunky::ChunkHeader next;
    Viz::Object* object = in.PeekNextChunk(next) ? Viz::ReadResourceRef(in) : nullptr;
    if (!object)
    {
        return 0;
    }
    // A damaged file may name the ground, or one visual for two entities.
    const auto* visual = dynamic_cast<const Visual*>(object);
    if (!visual || visual->GetBehaviour() || Viz::Manager::Get()->GetRecord(visual->index).removed)
    {
        dbWarningfAux(dbChannel("ART"), "A saved animator refers to '%s', which can't be its visual.",
                      object->GetName() ? object->GetName() : "");
        return 0;
    }
    return AddVisual(object, nullptr);
}

VisualId AnimatorDispatch::CloneVisual(VisualId source)
{
    Visual* original = GetVisual(source);
    Viz::Object* copy = original ? Viz::Manager::Get()->CloneObject(original) : nullptr;
    return copy ? AddVisual(copy, nullptr) : 0;
}

Visual* AnimatorDispatch::Forget(VisualId id)
{
    AssertMainThread();
    Visual* visual = GetVisual(id);
    mVisuals.erase(id);
    return visual;
}

bool AnimatorDispatch::DestroyVisual(VisualId id)
{
    Visual* visual = Forget(id);
    if (!visual)
    {
        return false;
    }
    Tell(&Listener::VisualDestroyed, id, visual);
    Viz::Manager::Get()->DestroyObject(visual);
    return true;
}

Visual* AnimatorDispatch::ReleaseVisual(VisualId id)
{
    Visual* visual = Forget(id);
    if (visual)
    {
        Tell(&Listener::VisualReleased, id, visual);
    }
    return visual;
}

Visual* AnimatorDispatch::GetVisual(VisualId id) const
{
    const auto found = mVisuals.find(id);
    return found == mVisuals.end() ? nullptr : found->second.visual;
}

const char* AnimatorDispatch::GetVisualName(VisualId id) const
{
    const Visual* visual = GetVisual(id);
    return visual ? visual->GetName() : nullptr;
}

bool AnimatorDispatch::GetTransform(VisualId id, Math::Matrix43f& out) const
{
    const auto found = mVisuals.find(id);
    if (found == mVisuals.end())
    {
        return false;
    }
    out = found->second.visual->GetTransform();
    return !found->second.animatorVisual || found->second.animatorVisual->IsInView();
}

// What is passed on -----------------------------------------------------------------------------------------

void AnimatorDispatch::Update(float seconds)
{
    Tell(&Listener::Update, seconds);
}

void AnimatorDispatch::EndFrame()
{
    Tell(&Listener::EndFrame);
}

void AnimatorDispatch::SetAnimator(VisualId id, EntityAnimator* animator)
{
    Tell(&Listener::SetAnimator, id, animator);
}

void AnimatorDispatch::NotifyAnimatorCreated(VisualId id, AnimatorUpdateContext* context)
{
    Tell(&Listener::AnimatorCreated, id, context);
}

void AnimatorDispatch::SetFloat(VisualId id, float motionScale)
{
    Tell(&Listener::SetFloat, id, motionScale);
}

void AnimatorDispatch::SetVisible(VisualId id, bool isVisible)
{
    Tell(&Listener::SetVisible, id, isVisible);
}

void AnimatorDispatch::SetMaterial(VisualId id, int material)
{
    TellOfVisual(&Listener::SetMaterial, id, material);
}

void AnimatorDispatch::SetTransform(VisualId id, const Math::Matrix43f* transform, bool interpolate,
                                    float duration)
{
    TellOfVisual(&Listener::SetTransform, id, transform, interpolate, duration);
}

void AnimatorDispatch::SetEvent(VisualId id, dca::Key event)
{
    TellOfVisual(&Listener::SetEvent, id, event);
}

void AnimatorDispatch::SetState(VisualId id, dca::Key state, dca::Key value, float delay)
{
    TellOfVisual(&Listener::SetState, id, state, value, delay);
}

void AnimatorDispatch::SetVariable(VisualId id, dca::Key variable, float value, bool interpolate)
{
    TellOfVisual(&Listener::SetVariable, id, variable, value, interpolate);
}

int AnimatorDispatch::StartAction(VisualId id, dca::Key action, uint8_t option, float time,
                                  const Math::Matrix43f* source, bool force)
{
    Visual* visual = GetVisual(id);
    if (!visual || (!force && mCullView && !mCullView->frustum.IntersectsBox5(visual->box)))
    {
        return 0;
    }
    int actionId = 0;
    for (size_t i = 0; i < mListeners.size() && actionId == 0; ++i)
    {
        actionId = mListeners[i].listener->StartAction(id, visual, action, option, time, source);
    }
    Tell(&Listener::ActionStarted, id, visual, action, option, actionId);
    return actionId;
}

void AnimatorDispatch::StopAction(VisualId id, int actionId)
{
    TellOfVisual(&Listener::StopAction, id, actionId);
}

void AnimatorDispatch::SetActionParameter(VisualId id, dca::Key parameter, dca::Key value)
{
    TellOfVisual(&Listener::SetActionParameter, id, parameter, value);
}

void AnimatorDispatch::SetTargetVisual(VisualId id, dca::Key target, VisualId targetId)
{
    if (Visual* targetVisual = GetVisual(targetId))
    {
        TellOfVisual(&Listener::SetTargetVisual, id, target, targetId, targetVisual);
    }
}

void AnimatorDispatch::SetTargetTransform(VisualId id, dca::Key target, const Math::Matrix43f* transform)
{
    TellOfVisual(&Listener::SetTargetTransform, id, target, transform);
}
