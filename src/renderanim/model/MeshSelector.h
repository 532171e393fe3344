#pragma once

#include <cstdint>
#include <vector>

#include "dca/ConditionCollection.h"
#include "kits/calc/BitArray.h"

namespace ra
{
class LODSelectorSet;
class Mesh;

/// Which parts of a model are shown under which condition: the hull or the wreck. A part that no selector
/// names is always shown; of several that name it, the last decides.
class MeshSelector
{
public:
    /// The definition must outlive it.
    explicit MeshSelector(const dca::DataBP& definition) : mConditions(definition) {}

    /// The same selectors over another definition.
    MeshSelector(const MeshSelector& other, const dca::DataBP& definition);

    /// False when there is one of that name.
    bool AddSelector(dca::Key name, std::vector<dca::Key> parts, const dca::ConditionBP& condition);

    // Without effect out of range.
    void SetSelector(size_t index, std::vector<dca::Key> parts, const dca::ConditionBP& condition);
    void SetSelectorName(size_t index, dca::Key name);

    // An index out of range is fatal.
    size_t GetSelectorCount() const { return mSelectors.size(); }
    dca::Key GetSelectorName(size_t index) const;
    const dca::ConditionBP& GetSelectorConditionBP(size_t index) const;
    const std::vector<dca::Key>& GetSelectorMeshArray(size_t index) const;

    /// After every change, before objects are made. The mesh may be null.
    void BindSelectorsToMesh(const Mesh* root);

    void ApplySelector(size_t index, bool state, BitArray& visibleParts) const;

    const Mesh* GetRootMesh() const { return mRoot; }
    const dca::ConditionCollectionBP& GetConditions() const { return mConditions; }

private:
    friend void ReadMeshSelectors(Chunky& chunky, MeshSelector& selectors);

    struct Entry
    {
        dca::Key name;
        dca::ConditionBP condition;
        std::vector<dca::Key> partNames;
        std::vector<uint32_t> partIndices{};
    };

    void Append(Entry entry);
    const Entry& Get(size_t index, const char* caller) const;

    const Mesh* mRoot = nullptr;
    std::vector<Entry> mSelectors;
    dca::ConditionCollectionBP mConditions; // the owner index is the position of the selector
};

/// An MSBP folder. Reading replaces the selectors.
void ReadMeshSelectors(Chunky& chunky, MeshSelector& selectors);
void WriteMeshSelectors(Chunky& chunky, const MeshSelector& selectors);

/// Which parts one object shows: by the model's selectors, its level of detail, and what it was told
/// directly.
class MeshSelectorInstance : private dca::ConditionCollection
{
public:
    enum PartMode : int
    {
        FollowSelectors = 0,
        ForceShown = 1,
        ForceHidden = 2
    };

    /// All three must outlive it.
    MeshSelectorInstance(const MeshSelector& selectors, const LODSelectorSet& lodSelectors, dca::Data& data);
    MeshSelectorInstance(const MeshSelectorInstance& other, dca::Data& data);

    /// Rewrites the mask, which has a bit for each part. True when it differs from before.
    bool Evaluate(BitArray& visibleParts);

    /// Whether something has happened since the last Evaluate that may change the mask.
    bool NeedsEvaluation() const { return mNeedsEvaluation; }

    void ReevaluateSelector(size_t index);

    /// Until SetPartMode gives them back: a piece that has broken off shows only itself.
    void HideAllParts();

    /// Without effect for an unknown part or mode.
    void SetPartMode(const char* part, int mode);

    /// True when a level has changed.
    bool SetLODValue(float value);

    /// The finest among the selectors' levels.
    uint32_t GetLevel() const { return mLevel; }

private:
    void OnConditionChanged(dca::Context* context, dca::Data& data, int selector, bool holds) override;
    uint32_t GetPartCount() const;

    const dca::Data& mData;
    const MeshSelector& mSelectors;
    const LODSelectorSet& mLodSelectors;
    BitArray mStates;       // by selector
    BitArray mKeep, mForce; // by part; empty while none was set directly
    BitArray mPrevious;
    std::vector<uint32_t> mLevels;
    uint32_t mLevel = 0;
    bool mNeedsEvaluation = true;
};

/// The first part of exactly that name; -1 when there is none, or no mesh.
int FindSubMeshByName(const Mesh* mesh, const char* name);
}
