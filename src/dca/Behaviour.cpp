#include "dca/Behaviour.h"

#include "dca/Context.h"
#include "dca/KeyText.h"
#include "kits/fault/Fault.h"

namespace dca
{
namespace
{
constexpr uint32_t containerChunk = dbChannel("BBPC"), containerVersion = 1;
constexpr uint32_t behaviourChunk = dbChannel("BVBP"), behaviourVersion = 2;
constexpr uint32_t actionsChunk = dbChannel("BBPD"), actionsVersion = 1;

/// "" names no action.
Key ReadActionName(Chunky& chunky)
{
    const Key name = ReadKey(chunky);
    return GetText(name).empty() ? Key::INVALID : name;
}
}

BehaviourBPContainer::BehaviourBPContainer(const DataBP& definition) : mConditions(definition) {}

BehaviourBPContainer::BehaviourBPContainer(const BehaviourBPContainer& other, const DataBP& definition)
    : mBehaviours(other.mBehaviours), mConditions(other.mConditions, definition)
{}

void BehaviourBPContainer::CheckIndex(size_t index) const
{
    if (index >= mBehaviours.size())
    {
        dbFatal(__FILE__, __LINE__, "Invalid index [%d] for range [%d].", int(index),
                int(mBehaviours.size()));
    }
}

void BehaviourBPContainer::AddBehaviour(const BehaviourBP& behaviour)
{
    mConditions.AddCondition(behaviour.condition, int(mBehaviours.size()));
    mBehaviours.push_back(behaviour);
}

void BehaviourBPContainer::SetBehaviour(size_t index, const BehaviourBP& behaviour)
{
    CheckIndex(index);
    mBehaviours[index] = behaviour;
    mConditions.SetCondition(int(index), behaviour.condition);
}

const BehaviourBP& BehaviourBPContainer::GetBehaviour(size_t index) const
{
    CheckIndex(index);
    return mBehaviours[index];
}

void BehaviourBPContainer::Load(Chunky& chunky)
{
    chunky.ReadFolderChunk(containerChunk, containerVersion);
    for (Chunky::ChunkHeader next; chunky.PeekNextChunk(next);)
    {
        if (next.GetType() != Chunky::FolderChunk || next.GetID() != behaviourChunk ||
            next.GetVersion() != behaviourVersion)
        {
            continue; // the next look passes over it
        }
        BehaviourBP behaviour;
        behaviour.name = chunky.ReadFolderChunk(behaviourChunk, behaviourVersion).GetName();
        behaviour.condition.Load(chunky);
        chunky.ReadDataChunk(actionsChunk, actionsVersion);
        behaviour.startAction = ReadActionName(chunky);
        behaviour.stopAction = ReadActionName(chunky);
        chunky.PopChunk();
        chunky.PopChunk();
        if (behaviour.condition.terms.empty())
        {
            dbWarningfAux(dbChannel("ART"), "Behaviour [%s] has no conditions so it will never do anything.",
                          behaviour.name);
        }
        AddBehaviour(behaviour);
    }
    chunky.PopChunk();
}

void BehaviourBPContainer::Save(Chunky& chunky) const
{
    chunky.WriteFolderChunk(containerChunk, containerVersion);
    for (const BehaviourBP& behaviour : mBehaviours)
    {
        chunky.WriteFolderChunkName(behaviourChunk, behaviourVersion, behaviour.name.c_str());
        behaviour.condition.Save(chunky);
        chunky.WriteDataChunk(actionsChunk, actionsVersion);
        WriteKey(chunky, behaviour.startAction);
        WriteKey(chunky, behaviour.stopAction);
        chunky.PopChunk();
        chunky.PopChunk();
    }
    chunky.PopChunk();
}

BehaviourContainer::BehaviourContainer(Data& data, const BehaviourBPContainer& behaviours,
                                       const ActionContainer& actions)
    : ConditionCollection(behaviours.GetConditions()), mData(data), mBehaviours(behaviours), mActions(actions)
{}

void BehaviourContainer::StartTrue(Context& context)
{
    for (size_t i = 0; i < mBehaviours.GetBehaviourCount(); ++i)
    {
        const ConditionBP& condition = mBehaviours.GetBehaviour(i).condition;
        if (!condition.terms.empty() && condition.Evaluate(mData))
        {
            OnConditionChanged(&context, mData, int(i), true);
        }
    }
}

void BehaviourContainer::OnConditionChanged(Context* context, Data& data, int index, bool holds)
{
    if (!context || size_t(index) >= mBehaviours.GetBehaviourCount())
    {
        return;
    }
    const BehaviourBP& behaviour = mBehaviours.GetBehaviour(size_t(index));
    if (holds)
    {
        // What starts at an event is not stopped by anything, so it may not loop.
        const Context::TriggerScope trigger(*context, FirstHandle + index, !behaviour.condition.HasEvent(),
                                            nullptr);
        mActions.TriggerAction(behaviour.startAction, *context, &mData);
    }
    else
    {
        context->StopAction(FirstHandle + index);
        mActions.TriggerAction(behaviour.stopAction, *context, &data);
    }
}
}
