#include "simvis/dispatch/SimVisListener.h"

#include "simvis/AnimatorVisual.h"
#include "simvis/VisBehaviour.h"

SimVisListener::SimVisListener() = default;
SimVisListener::~SimVisListener() = default;

VisBehaviour* SimVisListener::Find(VisualId id) const
{
    const auto found = mBehaviours.find(id);
    return found == mBehaviours.end() ? nullptr : found->second.get();
}

AnimatorVisual* SimVisListener::FindAnimatorVisual(VisualId id) const
{
    const VisBehaviour* behaviour = Find(id);
    return behaviour ? behaviour->GetAnimatorVisual() : nullptr;
}

void SimVisListener::VisualAdded(VisualId id, Visual* visual)
{
    if (visual && !Find(id))
    {
        mBehaviours[id] = std::make_unique<VisBehaviour>(*visual);
    }
}

void SimVisListener::VisualDestroyed(VisualId id, Visual*)
{
    if (AnimatorVisual* visual = FindAnimatorVisual(id))
    {
        visual->SetEntityAnimator(nullptr);
    }
    mBehaviours.erase(id);
}

void SimVisListener::SetAnimator(VisualId id, EntityAnimator* animator)
{
    if (AnimatorVisual* visual = FindAnimatorVisual(id))
    {
        visual->SetEntityAnimator(animator);
    }
}

void SimVisListener::AnimatorCreated(VisualId id, AnimatorUpdateContext* context)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetContext(context);
    }
}

void SimVisListener::SetFloat(VisualId id, float motionScale)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetMotionScale(motionScale);
    }
}

void SimVisListener::SetVisible(VisualId id, bool isVisible)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetVisible(isVisible);
    }
}

void SimVisListener::SetMaterial(VisualId id, Visual*, int material)
{
    if (AnimatorVisual* visual = FindAnimatorVisual(id); visual && visual->GetMaterialIndex() == -1)
    {
        visual->SetMaterialIndex(material);
    }
}

void SimVisListener::SetTransform(VisualId id, Visual*, const Math::Matrix43f* transform, bool interpolate,
                                  float duration)
{
    if (VisBehaviour* behaviour = Find(id); behaviour && transform)
    {
        behaviour->SetTransform(*transform, interpolate, duration);
    }
}

void SimVisListener::SetEvent(VisualId id, Visual*, dca::Key event)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetEvent(event);
    }
}

void SimVisListener::SetState(VisualId id, Visual*, dca::Key state, dca::Key value, float delay)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetState(state, value, delay);
    }
}

void SimVisListener::SetVariable(VisualId id, Visual*, dca::Key variable, float value, bool interpolate)
{
    if (VisBehaviour* behaviour = Find(id))
    {
        behaviour->SetVariable(variable, value, interpolate);
    }
}

int SimVisListener::StartAction(VisualId id, Visual*, dca::Key action, uint8_t option, float time,
                                const Math::Matrix43f* source)
{
    AnimatorVisual* visual = FindAnimatorVisual(id);
    if (!visual)
    {
        return 0;
    }
    const int actionId = visual->GetContext().TriggerEvent(action, option != 0, time, source);
    visual->UpdateActionReasons();
    return actionId;
}

void SimVisListener::StopAction(VisualId id, Visual*, int actionId)
{
    if (AnimatorVisual* visual = FindAnimatorVisual(id); visual && actionId != 0)
    {
        visual->GetContext().StopAction(actionId);
    }
}

void SimVisListener::SetActionParameter(VisualId id, Visual*, dca::Key parameter, dca::Key value)
{
    if (AnimatorVisual* visual = FindAnimatorVisual(id))
    {
        visual->GetContext().SetAlias(parameter, value);
    }
}

void SimVisListener::SetTargetVisual(VisualId id, Visual*, dca::Key target, VisualId targetId,
                                     Visual* targetVisual)
{
    if (VisBehaviour* behaviour = Find(id); behaviour && Find(targetId))
    {
        behaviour->GetTargets().SetTargetVisual(target, targetVisual);
    }
}

void SimVisListener::SetTargetTransform(VisualId id, Visual*, dca::Key target,
                                        const Math::Matrix43f* transform)
{
    if (VisBehaviour* behaviour = Find(id); behaviour && transform)
    {
        behaviour->GetTargets().SetTargetTransform(target, *transform);
    }
}
