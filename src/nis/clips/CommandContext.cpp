#include "nis/clips/CommandContext.h"

#include "renderanim/anim/Clip.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "viz/Manager.h"

namespace NIS
{
CommandContext::CommandContext(AnimatorDispatch& dispatch, Resolver resolver)
    : mDispatch(dispatch), mResolver(std::move(resolver))
{}

VisualId CommandContext::CreateVisual(const std::string& blueprint, const Math::Matrix43f& transform,
                                      AnimatorUpdateContext& interpolation, float framesPerSecond) const
{
    Viz::Manager& manager = *Viz::Manager::Get();
    Viz::Object* object = manager.CreateObject(blueprint.c_str(), transform);
    if (!dynamic_cast<Visual*>(object))
    {
        if (object) // the name comes from a file, and may be that of the ground
        {
            manager.DestroyObject(object);
        }
        return 0;
    }
    const VisualId id = mDispatch.AddVisual(object, blueprint.c_str());
    object->saved = false;
    mDispatch.NotifyAnimatorCreated(id, &interpolation);
    mDispatch.SetVisible(id, true);
    mDispatch.SetTransform(id, &transform, false, 1);
    mDispatch.SetFloat(id, framesPerSecond);
    return id;
}

AnimatorVisual* CommandContext::FindAnimatorVisual(VisualId id) const
{
    return dynamic_cast<AnimatorVisual*>(mDispatch.GetVisual(id));
}

int CommandContext::FindAction(VisualId id, int32_t actionIndex) const
{
    const auto found = mActions.find({id, actionIndex});
    return found == mActions.end() ? 0 : found->second;
}

void CommandContext::ApplyCommand(const raclip::CmdBase& command, VisualId id)
{
    using namespace raclip;
    switch (command.GetKind())
    {
    case CmdBase::SetEventKind:
        return mDispatch.SetEvent(id, static_cast<const SetEventCmd&>(command).event);
    case CmdBase::SetStateKind:
    {
        const auto& set = static_cast<const SetStateCmd&>(command);
        return mDispatch.SetState(id, set.state, set.value, 0);
    }
    case CmdBase::SetVariableKind:
    {
        const auto& set = static_cast<const SetVariableCmd&>(command);
        return mDispatch.SetVariable(id, set.variable, set.value, set.interpolate);
    }
    case CmdBase::StartActionKind:
    {
        const auto& start = static_cast<const StartActionCmd&>(command);
        if (const int action = mDispatch.StartAction(id, start.action, start.parameter, 0, nullptr, true))
        {
            mActions[{id, start.actionIndex}] = action;
        }
        return;
    }
    case CmdBase::StopActionKind:
        return mDispatch.StopAction(id,
                                    FindAction(id, static_cast<const StopActionCmd&>(command).actionIndex));
    case CmdBase::SetActionParameterKind:
    {
        const auto& set = static_cast<const SetActionParameterCmd&>(command);
        return mDispatch.SetActionParameter(id, set.parameter, set.value);
    }
    case CmdBase::SetTargetTransformKind:
    {
        const auto& set = static_cast<const SetTargetTransform&>(command);
        return mDispatch.SetTargetTransform(id, set.target, &set.transform);
    }
    case CmdBase::SetTargetVisualKind:
    {
        const auto& set = static_cast<const SetTargetVisual&>(command);
        if (const VisualId target = mResolver ? mResolver(set.targetNumber) : 0)
        {
            mDispatch.SetTargetVisual(id, set.target, target);
        }
        return;
    }
    }
}
}
