#pragma once

#include <cstdint>
#include <vector>

#include "dca/Condition.h"
#include "dca/Data.h"
#include "kits/calc/BitArray.h"

namespace dca
{
/// The conditions of one owner (behaviours, selectors, motion trees) over one definition, and which entries
/// of the definition each depends on. Only read once the owner has loaded.
class ConditionCollectionBP
{
public:
    explicit ConditionCollectionBP(const DataBP& definition);

    /// The same conditions over another definition.
    ConditionCollectionBP(const ConditionCollectionBP& other, const DataBP& definition);

    /// ownerIndex: the owner's element that the condition belongs to.
    void AddCondition(const ConditionBP& condition, int ownerIndex);

    /// Replaces the first condition of that owner index.
    void SetCondition(int ownerIndex, const ConditionBP& condition);
    void ClearConditions();

    /// After loading and after every change: until then the conditions are not watched.
    void BuildDependencies();

    size_t GetCount() const { return mConditions.size(); }

private:
    friend class ConditionCollection;

    struct Entry
    {
        int owner;
        ConditionBP condition;
    };

    /// The entry id that a term depends on, -1 for none.
    int FindEntryId(const SubCondition& term) const;

    std::vector<Entry> mConditions;
    const DataBP* mDefinition;
    bool mIsDirty = true;
    std::vector<std::vector<uint32_t>> mDependents; // conditions by entry id
    BitArray mInitialTruth;
};

/// Watches the data of one object and tells the derived class which conditions became true or false. A
/// condition on an event is reported each time that the event fires.
class ConditionCollection
{
public:
    explicit ConditionCollection(const ConditionCollectionBP& blueprint);
    virtual ~ConditionCollection();
    ConditionCollection(const ConditionCollection&) = delete;
    ConditionCollection& operator=(const ConditionCollection&) = delete;

    /// Starts from the definition's values, whatever the data holds now. The data must live until Unbind.
    void Bind(Data& data);

    /// Without effect when bound to another data.
    void Unbind(Data& data);

    virtual void OnConditionChanged(Context* context, Data& data, int ownerIndex, bool holds) = 0;

    /// Once after all reports of one change.
    virtual void OnConditionsUpdated(Context*, Data&) {}

private:
    class Callback : public DataBP::Callback
    {
    public:
        explicit Callback(ConditionCollection& owner) : mOwner(owner) {}
        void OnChanged(Context* context, Data& data, uint32_t entryId) override;

    private:
        ConditionCollection& mOwner;
    };

    void OnDataChanged(Context* context, Data& data, uint32_t entryId);

    const ConditionCollectionBP& mBlueprint;
    Callback mCallback;
    Data* mData = nullptr;
    BitArray mTruth;
};
}
