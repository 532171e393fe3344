#pragma once

#include <string>
#include <vector>

#include "dca/Action.h"
#include "dca/ConditionCollection.h"

namespace dca
{
class Context;

/// While the condition holds, one action runs; when it ceases to hold, another one.
struct BehaviourBP
{
    std::string name;
    ConditionBP condition;
    Key startAction, stopAction; // INVALID: none
};

/// The behaviours of a model.
class BehaviourBPContainer
{
public:
    explicit BehaviourBPContainer(const DataBP& definition);

    /// The same behaviours over another definition.
    BehaviourBPContainer(const BehaviourBPContainer& other, const DataBP& definition);

    void AddBehaviour(const BehaviourBP& behaviour);
    void SetBehaviour(size_t index, const BehaviourBP& behaviour);
    const BehaviourBP& GetBehaviour(size_t index) const;
    size_t GetBehaviourCount() const { return mBehaviours.size(); }

    /// After loading and after every change, before objects are made.
    void BuildDependencies() { mConditions.BuildDependencies(); }
    const ConditionCollectionBP& GetConditions() const { return mConditions; }

    /// Adds the behaviours of a BBPC folder.
    void Load(Chunky& chunky);
    void Save(Chunky& chunky) const;

private:
    void CheckIndex(size_t index) const;

    std::vector<BehaviourBP> mBehaviours;
    ConditionCollectionBP mConditions; // the owner index is the position of the behaviour
};

/// Lets the data of one object start and stop the behaviours of its model. All that is given must outlive it.
class BehaviourContainer : public ConditionCollection
{
public:
    /// Behaviours start their actions under the handles from here on, one for each behaviour.
    static constexpr int FirstHandle = 4096;

    BehaviourContainer(Data& data, const BehaviourBPContainer& behaviours, const ActionContainer& actions);

    void Rebind() { Bind(mData); }
    void Unbind() { ConditionCollection::Unbind(mData); }

    /// Starts the behaviours whose condition holds already.
    void StartTrue(Context& context);

    void OnConditionChanged(Context* context, Data& data, int behaviour, bool holds) override;

private:
    Data& mData;
    const BehaviourBPContainer& mBehaviours;
    const ActionContainer& mActions;
};
}
