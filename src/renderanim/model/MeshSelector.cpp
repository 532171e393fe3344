#include "renderanim/model/MeshSelector.h"

#include <algorithm>
#include <cstring>

#include "renderanim/mesh/Mesh.h"
#include "renderanim/model/BitMasks.h"
#include "renderanim/model/LODSelector.h"
#include "renderanim/model/ModelChunks.h"

namespace ra
{
namespace
{
constexpr uint32_t SelectorChunk = dbChannel("MSD ");
}

MeshSelector::MeshSelector(const MeshSelector& other, const dca::DataBP& definition)
    : mRoot(other.mRoot), mSelectors(other.mSelectors), mConditions(other.mConditions, definition)
{}

void MeshSelector::Append(Entry entry)
{
    mConditions.AddCondition(entry.condition, int(mSelectors.size()));
    mSelectors.push_back(std::move(entry));
}

bool MeshSelector::AddSelector(dca::Key name, std::vector<dca::Key> parts, const dca::ConditionBP& condition)
{
    if (std::ranges::find(mSelectors, name, &Entry::name) != mSelectors.end())
    {
        return false;
    }
    Append({name, condition, std::move(parts)});
    return true;
}

void MeshSelector::SetSelector(size_t index, std::vector<dca::Key> parts, const dca::ConditionBP& condition)
{
    if (index < mSelectors.size())
    {
        mSelectors[index] = {mSelectors[index].name, condition, std::move(parts)};
        mConditions.SetCondition(int(index), mSelectors[index].condition);
    }
}

void MeshSelector::SetSelectorName(size_t index, dca::Key name)
{
    if (index < mSelectors.size())
    {
        mSelectors[index].name = name;
    }
}

const MeshSelector::Entry& MeshSelector::Get(size_t index, const char* caller) const
{
    if (index >= mSelectors.size())
    {
        dbFatal(__FILE__, __LINE__, "Invalid index for %s [%i/%i]", caller, index, mSelectors.size());
    }
    return mSelectors[index];
}

dca::Key MeshSelector::GetSelectorName(size_t index) const
{
    return Get(index, __func__).name;
}

const dca::ConditionBP& MeshSelector::GetSelectorConditionBP(size_t index) const
{
    return Get(index, __func__).condition;
}

const std::vector<dca::Key>& MeshSelector::GetSelectorMeshArray(size_t index) const
{
    return Get(index, __func__).partNames;
}

void MeshSelector::BindSelectorsToMesh(const Mesh* root)
{
    mRoot = root;
    for (Entry& selector : mSelectors)
    {
        selector.partIndices.clear();
    }
    for (uint32_t part = 0, count = root ? root->GetPartCount() : 0; part < count; ++part)
    {
        const char* name = root->GetPartName(part);
        for (Entry& selector : mSelectors)
        {
            if (name && std::ranges::count(selector.partNames, dca::GetKey(name)) > 0)
            {
                selector.partIndices.push_back(part);
            }
        }
    }
    mConditions.BuildDependencies();
}

void MeshSelector::ApplySelector(size_t index, bool state, BitArray& visibleParts) const
{
    for (const uint32_t part : Get(index, __func__).partIndices)
    {
        visibleParts.Set(part, state);
    }
}

void ReadMeshSelectors(Chunky& chunky, MeshSelector& selectors)
{
    chunky.ReadFolderChunk(ModelChunks::MeshSelectors, 1);
    chunky.ReadDataChunk(SelectorChunk, 1);
    const uint32_t count = chunky.ReadU32();
    chunky.PopChunk();
    selectors.mSelectors.clear();
    selectors.mConditions.ClearConditions();
    for (uint32_t i = 0; i < count; ++i)
    {
        MeshSelector::Entry entry;
        const uint32_t version = chunky.ReadDataChunk(SelectorChunk, 2).GetVersion();
        entry.name = ModelChunks::ReadDcaKey(chunky);
        entry.partNames = {entry.name};
        if (version >= 2)
        {
            entry.partNames.resize(chunky.ReadCount(ModelChunks::SmallestText));
            std::ranges::generate(entry.partNames, [&] { return ModelChunks::ReadDcaKey(chunky); });
        }
        chunky.PopChunk();
        entry.condition.Load(chunky);
        selectors.Append(std::move(entry));
    }
    chunky.PopChunk();
}

void WriteMeshSelectors(Chunky& chunky, const MeshSelector& selectors)
{
    chunky.WriteFolderChunk(ModelChunks::MeshSelectors, 1);
    chunky.WriteDataChunk(SelectorChunk, 1);
    chunky.WriteU32(uint32_t(selectors.GetSelectorCount()));
    chunky.PopChunk();
    for (size_t i = 0; i < selectors.GetSelectorCount(); ++i)
    {
        chunky.WriteDataChunk(SelectorChunk, 2);
        dca::WriteKey(chunky, selectors.GetSelectorName(i));
        chunky.WriteU32(uint32_t(selectors.GetSelectorMeshArray(i).size()));
        for (const dca::Key part : selectors.GetSelectorMeshArray(i))
        {
            dca::WriteKey(chunky, part);
        }
        chunky.PopChunk();
        selectors.GetSelectorConditionBP(i).Save(chunky);
    }
    chunky.PopChunk();
}

MeshSelectorInstance::MeshSelectorInstance(const MeshSelector& selectors, const LODSelectorSet& lodSelectors,
                                           dca::Data& data)
    : ConditionCollection(selectors.GetConditions()), mData(data), mSelectors(selectors),
      mLodSelectors(lodSelectors), mStates(uint32_t(selectors.GetSelectorCount())),
      mLevels(lodSelectors.GetSelectors().size())
{
    for (size_t i = 0; i < selectors.GetSelectorCount(); ++i)
    {
        ReevaluateSelector(i);
    }
    Bind(data);
}

MeshSelectorInstance::MeshSelectorInstance(const MeshSelectorInstance& other, dca::Data& data)
    : ConditionCollection(other.mSelectors.GetConditions()), mData(data), mSelectors(other.mSelectors),
      mLodSelectors(other.mLodSelectors), mStates(other.mStates), mKeep(other.mKeep), mForce(other.mForce),
      mLevels(other.mLevels), mLevel(other.mLevel)
{
    Bind(data);
}

void MeshSelectorInstance::OnConditionChanged(dca::Context*, dca::Data&, int selector, bool holds)
{
    mStates.Set(uint32_t(selector), holds);
    mNeedsEvaluation = true;
}

void MeshSelectorInstance::ReevaluateSelector(size_t index)
{
    if (index < mStates.GetSize())
    {
        mStates.Set(uint32_t(index), mSelectors.GetSelectorConditionBP(index).Evaluate(mData));
        mNeedsEvaluation = true;
    }
}

bool MeshSelectorInstance::Evaluate(BitArray& visibleParts)
{
    mNeedsEvaluation = false;
    mPrevious = visibleParts;
    // From all parts each time: what a level of detail has hidden must be able to come back.
    FillMask(visibleParts, visibleParts.GetSize(), true);
    for (uint32_t i = 0; i < mStates.GetSize(); ++i)
    {
        mSelectors.ApplySelector(i, mStates.Get(i), visibleParts);
    }
    for (size_t i = 0; i < mLevels.size(); ++i)
    {
        mLodSelectors.GetSelectors()[i].ApplyLODSelector(visibleParts, mLevels[i]);
    }
    if (mKeep.GetSize() > 0)
    {
        visibleParts.IntersectWith(mKeep);
        visibleParts.UniteWith(mForce);
    }
    return !visibleParts.Equals(mPrevious);
}

uint32_t MeshSelectorInstance::GetPartCount() const
{
    return mSelectors.GetRootMesh() ? mSelectors.GetRootMesh()->GetPartCount() : 0;
}

void MeshSelectorInstance::HideAllParts()
{
    FillMask(mKeep, GetPartCount(), false);
    FillMask(mForce, GetPartCount(), false);
    mNeedsEvaluation = true;
}

void MeshSelectorInstance::SetPartMode(const char* part, int mode)
{
    const int index = FindSubMeshByName(mSelectors.GetRootMesh(), part);
    if (index < 0 || mode < FollowSelectors || mode > ForceHidden)
    {
        return;
    }
    if (mKeep.GetSize() == 0)
    {
        FillMask(mKeep, GetPartCount(), true);
        FillMask(mForce, GetPartCount(), false);
    }
    mKeep.Set(uint32_t(index), mode == FollowSelectors);
    mForce.Set(uint32_t(index), mode == ForceShown);
    mNeedsEvaluation = true;
}

bool MeshSelectorInstance::SetLODValue(float value)
{
    bool hasChanged = false;
    for (size_t i = 0; i < mLevels.size(); ++i)
    {
        const uint32_t level = mLodSelectors.GetSelectors()[i].ComputeLODLevel(value, mLevels[i]);
        hasChanged = std::exchange(mLevels[i], level) != level || hasChanged;
    }
    if (hasChanged)
    {
        mLevel = std::ranges::min(mLevels);
        mNeedsEvaluation = true;
    }
    return hasChanged;
}

int FindSubMeshByName(const Mesh* mesh, const char* name)
{
    for (uint32_t part = 0, count = mesh && name ? mesh->GetPartCount() : 0; part < count; ++part)
    {
        if (const char* own = mesh->GetPartName(part); own && std::strcmp(own, name) == 0)
        {
            return int(part);
        }
    }
    return -1;
}
}
