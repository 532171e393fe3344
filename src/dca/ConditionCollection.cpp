#include "dca/ConditionCollection.h"

#include <algorithm>

namespace dca
{
ConditionCollectionBP::ConditionCollectionBP(const DataBP& definition) : mDefinition(&definition) {}

ConditionCollectionBP::ConditionCollectionBP(const ConditionCollectionBP& other, const DataBP& definition)
    : mConditions(other.mConditions), mDefinition(&definition)
{}

void ConditionCollectionBP::AddCondition(const ConditionBP& condition, int ownerIndex)
{
    mConditions.push_back({ownerIndex, condition});
    mIsDirty = true;
}

void ConditionCollectionBP::SetCondition(int ownerIndex, const ConditionBP& condition)
{
    const auto found = std::find_if(mConditions.begin(), mConditions.end(),
                                    [=](const Entry& entry) { return entry.owner == ownerIndex; });
    if (found != mConditions.end())
    {
        found->condition = condition;
        mIsDirty = true;
    }
}

void ConditionCollectionBP::ClearConditions()
{
    mConditions.clear();
    mIsDirty = true;
}

int ConditionCollectionBP::FindEntryId(const SubCondition& term) const
{
    int index = -1;
    switch (term.type)
    {
    case SubCondition::Event:
        index = mDefinition->FindEventIndex(term.key);
        return index < 0 ? -1 : int(mDefinition->GetEventId(index));
    case SubCondition::State:
        index = mDefinition->FindMachineIndex(term.key);
        return index < 0 ? -1 : int(mDefinition->GetMachineId(index));
    case SubCondition::Compare:
    case SubCondition::Range:
        index = mDefinition->FindVariableIndex(term.key);
        return index < 0 ? -1 : int(mDefinition->GetVariableId(index));
    default:
        return -1;
    }
}

void ConditionCollectionBP::BuildDependencies()
{
    if (!mIsDirty && mDependents.size() == mDefinition->GetEntryCount())
    {
        return;
    }
    mDependents.assign(mDefinition->GetEntryCount(), {});
    mInitialTruth = BitArray(uint32_t(mConditions.size()));
    for (uint32_t i = 0; i < mConditions.size(); ++i)
    {
        const ConditionBP& condition = mConditions[i].condition;
        for (const SubCondition& term : condition.terms)
        {
            if (const int id = FindEntryId(term); id >= 0)
            {
                mDependents[size_t(id)].push_back(i);
            }
        }
        mInitialTruth.Set(i, condition.EvaluateInitial(*mDefinition));
    }
    mIsDirty = false;
}

ConditionCollection::ConditionCollection(const ConditionCollectionBP& blueprint)
    : mBlueprint(blueprint), mCallback(*this)
{}

ConditionCollection::~ConditionCollection()
{
    if (mData)
    {
        mData->RemoveCallback(&mCallback);
    }
}

void ConditionCollection::Bind(Data& data)
{
    if (mData)
    {
        mData->RemoveCallback(&mCallback);
    }
    mTruth = mBlueprint.mInitialTruth;
    data.AddCallback(&mCallback);
    mData = &data;
}

void ConditionCollection::Unbind(Data& data)
{
    if (mData == &data)
    {
        mData = nullptr;
        data.RemoveCallback(&mCallback);
    }
}

void ConditionCollection::Callback::OnChanged(Context* context, Data& data, uint32_t entryId)
{
    mOwner.OnDataChanged(context, data, entryId);
}

void ConditionCollection::OnDataChanged(Context* context, Data& data, uint32_t entryId)
{
    if (mBlueprint.mIsDirty || entryId >= mBlueprint.mDependents.size())
    {
        return;
    }
    const bool isEvent = entryId < mBlueprint.mDefinition->GetEvents().size();
    bool hasReported = false;
    for (const uint32_t i : mBlueprint.mDependents[entryId])
    {
        const ConditionCollectionBP::Entry& entry = mBlueprint.mConditions[i];
        const bool holds = entry.condition.Evaluate(data);
        if (isEvent ? holds : holds != mTruth.Get(i))
        {
            // Noted first: the report may change the data, and that change must be compared with this one.
            mTruth.Set(i, holds);
            OnConditionChanged(context, data, entry.owner, holds);
            hasReported = true;
        }
    }
    if (hasReported)
    {
        OnConditionsUpdated(context, data);
    }
}
}
