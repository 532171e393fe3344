// One model out of several: a soldier and his rifle.

#include <algorithm>
#include <cstring>

#include "kits/fault/Assert.h"
#include "renderanim/Material.h"
#include "renderanim/model/ModelChunks.h"
#include "renderanim/model/RenderModel.h"

namespace ra
{
namespace
{
using ModelChunks::TextOf;

/// INVALID for a root.
Dictionary::Key GetParentName(const Skeleton& skeleton, const Bone& bone)
{
    return bone.parent < 0 ? Dictionary::Key::INVALID : skeleton.GetBone(size_t(bone.parent)).name;
}

// std::unique drops only repeats that are neighbours, so the list is sorted first and its old
// order is lost: [b, a, b] becomes [a, b].
template<class T> void SortAndDropRepeats(std::vector<T>& list)
{
    std::ranges::sort(list);
    list.erase(std::unique(list.begin(), list.end()), list.end());
}

// Starts from an empty definition and takes in the target's entries first, then the added ones.
// For a machine that both have, the added model's initial state is therefore set last.
dca::DataBP MergeDefinitions(const dca::DataBP& target, const dca::DataBP& added)
{
    dca::DataBP merged;
    for (const dca::DataBP* definition : {&target, &added})
    {
        for (const dca::Key event : definition->GetEvents())
        {
            merged.AddEvent(event);
        }
        for (const dca::DataBP::Machine& machine : definition->GetMachines())
        {
            for (const dca::Key state : machine.states)
            {
                merged.AddState(machine.name, state);
            }
            merged.SetInitialState(machine.name, machine.initial);
        }
        for (const dca::DataBP::Variable& variable : definition->GetVariables())
        {
            // Looked up in the added definition even during the target's pass, so a variable that
            // both have goes in with the added version, whichever pass meets it first.
            const int newer = added.FindVariableIndex(variable.name);
            merged.AddVariable(newer < 0 ? variable : added.GetVariables()[size_t(newer)]);
        }
    }
    return merged;
}
}

// The resource must hold a model, and not this one. False means that a bone or a light clashes,
// and then the model is as it was: both checks are const and come before the first change.
bool RenderModel::Merge(const Inv::ResourceRef& addedResource)
{
    Assert(addedResource.Data<RenderModel>() && addedResource.Data<RenderModel>() != this);
    const RenderModel& added = *addedResource.Data<RenderModel>();
    if (!CanMergeSkeleton(added))
    {
        return false;
    }
    WarnOfSharedMeshNames(added);
    if (!CanMergeLights(added))
    {
        return false;
    }

    AddSource(addedResource);
    if (added.mSkeleton)
    {
        MergeSkeleton(*added.mSkeleton);
    }
    if (added.mRootMesh)
    {
        MergeRootMesh(*added.mRootMesh);
    }
    mBag.MergeAnims(added.mBag);
    MergeMotionTree(added);
    MergeMarkers(added);
    for (size_t i = 0, count = added.mAnimEvents.GetAnimEventCount(); i < count; ++i)
    {
        mAnimEvents.AddAnimEvent(added.mAnimEvents.GetAnimEvent(i));
    }
    mData = MergeDefinitions(mData, added.mData);
    MergeBehavioursAndActions(added);
    MergeSelectors(added);
    CustomAttributes::Merge(GetCustomAttributes(), added.GetCustomAttributes());
    return true;
}

// Compares only bones that both skeletons have, and by the names of their parents, since indices
// differ between the two. A root on either side agrees with anything: "hand" under "arm" here
// passes when it is a root there, and fails when it is under "wrist" there.
bool RenderModel::CanMergeSkeleton(const RenderModel& added) const
{
    for (size_t i = 0; mSkeleton && i < mSkeleton->GetBoneCount(); ++i)
    {
        const Bone& bone = mSkeleton->GetBone(i);
        const int other = added.FindBone(bone.name);
        if (other < 0)
        {
            continue;
        }
        const Dictionary::Key ownParent = GetParentName(*mSkeleton, bone);
        const Dictionary::Key otherParent =
            GetParentName(*added.mSkeleton, added.mSkeleton->GetBone(size_t(other)));
        if (ownParent && otherParent && ownParent != otherParent)
        {
            dbWarningfAux(
                ArtChannel,
                "Merge-Skeleton: Can't merge bone [%s]. It is parented to [%s] in [%s], and [%s] in [%s].",
                TextOf(bone.name), TextOf(ownParent), GetName(), TextOf(otherParent), added.GetName());
            return false;
        }
    }
    return true;
}

// Only warns, and does not stop the merge: for a shared sub-mesh name, MergeRootMesh then keeps
// the added one.
void RenderModel::WarnOfSharedMeshNames(const RenderModel& added) const
{
    if (!mRootMesh || !added.mRootMesh)
    {
        return;
    }
    for (uint32_t i = 0; i < added.mRootMesh->GetSubMeshCount(); ++i)
    {
        if (const std::string& name = added.mRootMesh->GetSubMesh(i).name; mRootMesh->FindSubMesh(name))
        {
            dbWarningfAux(ArtChannel, "Warning : there is a mesh named [%s] in both [%s] and [%s].", name,
                          added.GetName(), GetName());
        }
    }
    for (uint32_t i = 0; i < added.mRootMesh->GetMaterialCount(); ++i)
    {
        for (uint32_t j = 0; j < mRootMesh->GetMaterialCount(); ++j)
        {
            const Material* other = added.mRootMesh->GetMaterial(i);
            const Material* own = mRootMesh->GetMaterial(j);
            if (other && own && other != own && other->GetName() && own->GetName() &&
                std::strcmp(other->GetName(), own->GetName()) == 0 && !Material::IsSame(other, own))
            {
                dbWarningfAux(ArtChannel,
                              "Warning : there are different materials named [%s] in both [%s] and [%s].",
                              other->GetName(), added.GetName(), GetName());
            }
        }
    }
}

// Two lights of one name clash only when their types differ. A light that one model alone has
// passes, and so does one with the same name and type in both.
bool RenderModel::CanMergeLights(const RenderModel& added) const
{
    for (const LightInfo& other : added.mLights)
    {
        const auto clashes = [&](const LightInfo& own) {
            return own.name == other.name && own.type != other.type;
        };
        if (std::ranges::any_of(mLights, clashes))
        {
            dbWarningfAux(ArtChannel, "Can't merge light [%s] in [%s] and [%s] due to difference in type.",
                          TextOf(other.name), added.GetName(), GetName());
            return false;
        }
    }
    return true;
}

// Works on a copy, which replaces the skeleton only when it is finished. Bones are matched by
// name: a new one comes with its attributes, while a known one may take the added parent and local
// transform but keeps its own attributes.
void RenderModel::MergeSkeleton(const Skeleton& added)
{
    if (!mSkeleton)
    {
        SetSkeleton(std::make_unique<Skeleton>(added));
        return;
    }
    auto merged = std::make_unique<Skeleton>(*mSkeleton);
    bool hasMovedBones = false;
    for (const Bone& bone : added)
    {
        const int own = merged->FindBone(bone.name);
        // An index from the added skeleton means nothing in the merged one, so the parent is found
        // again by name. That works only if the parent is already in, which is why parents have to
        // come before their children in the added skeleton.
        const int parent = merged->FindBone(GetParentName(added, bone));
        if (own < 0)
        {
            merged->AddBone(TextOf(bone.name), parent, bone.local).attributes = bone.attributes;
        }
        else if (parent >= 0)
        {
            // Parent and local transform change together, because the transform is relative to the
            // parent. A bone that is a root in the added skeleton does not get here and keeps its
            // place.
            merged->GetBone(size_t(own)).parent = parent;
            merged->GetBone(size_t(own)).local = bone.local;
            hasMovedBones = true;
        }
    }
    // A moved bone may now stand before its parent: own [hand] and added [arm, hand] give [hand,
    // arm], where hand at 0 has parent 1. New bones alone cannot cause this, as they are added
    // after their parents.
    if (hasMovedBones)
    {
        merged->SortBones();
    }
    merged->FinishSkeleton();
    SetSkeleton(std::move(merged));
}

// The added group goes first, so its sub-mesh wins a shared name: own body and head with added
// head and rifle give the added head and rifle, then the own body. The old group is read until the
// end, and so is replaced last.
void RenderModel::MergeRootMesh(const MeshGroup& added)
{
    auto merged = std::make_unique<MeshGroup>();
    merged->SetName((mRootMesh ? *mRootMesh : added).GetName());
    for (const MeshGroup* group : std::initializer_list<const MeshGroup*>{&added, mRootMesh})
    {
        for (uint32_t i = 0; group && i < group->GetSubMeshCount(); ++i)
        {
            merged->AddSubMesh(group->GetSubMesh(i)); // refuses a name that is taken
        }
    }
    SetRootMesh(std::move(merged));
}

void RenderModel::MergeMotionTree(const RenderModel& added)
{
    if (added.mMotionTree->IsEmpty())
    {
        return;
    }
    if (mMotionTree->IsEmpty())
    {
        ShareMotionTree(added);
        return;
    }
    // The tree can have other holders, and merging in place would change it for them too, so a
    // shared one is copied first.
    if (mMotionTree.use_count() > 1)
    {
        mMotionTree = std::make_shared<MotionTree>(*mMotionTree);
    }
    mMotionTree->Merge(*added.mMotionTree);
}

void RenderModel::MergeMarkers(const RenderModel& added)
{
    for (const Marker& marker : added.mMarkers)
    {
        // A marker of the same name is overwritten in place, so that it keeps its index.
        if (const auto own = std::ranges::find(mMarkers, marker.name, &Marker::name); own != mMarkers.end())
        {
            SetMarker(size_t(own - mMarkers.begin()), marker);
        }
        else
        {
            AddMarker(marker);
        }
    }
    for (const auto& [name, members] : added.mMarkerGroups)
    {
        std::ranges::copy(members, std::back_inserter(mMarkerGroups[name]));
    }
    for (auto& [name, members] : mMarkerGroups)
    {
        SortAndDropRepeats(members);
    }
}

void RenderModel::MergeBehavioursAndActions(const RenderModel& added)
{
    for (size_t i = 0; i < added.mBehaviours.GetBehaviourCount(); ++i)
    {
        const dca::BehaviourBP& behaviour = added.mBehaviours.GetBehaviour(i);
        size_t own = 0;
        // Ends at the count when no behaviour has that name, which makes the branch below append
        // instead of overwrite.
        while (own < mBehaviours.GetBehaviourCount() && mBehaviours.GetBehaviour(own).name != behaviour.name)
        {
            ++own;
        }
        if (own < mBehaviours.GetBehaviourCount())
        {
            mBehaviours.SetBehaviour(own, behaviour);
        }
        else
        {
            mBehaviours.AddBehaviour(behaviour);
        }
    }
    for (const dca::Action& action : added.mActions.GetActions())
    {
        if (dca::Action* own = mActions.FindAction(action.GetName()))
        {
            *own = action;
        }
        else
        {
            mActions.AddAction(action);
        }
    }
    std::ranges::copy(added.mStrings, std::back_inserter(mStrings));
    SortAndDropRepeats(mStrings);
}

void RenderModel::MergeSelectors(const RenderModel& added)
{
    const MeshSelector& others = added.mMeshSelectors;
    for (size_t i = 0; i < others.GetSelectorCount(); ++i)
    {
        const dca::Key name = others.GetSelectorName(i);
        // A refusal is taken to mean that the name is in use. The loop below then gives the own
        // selector the added meshes and condition, at the index it already has.
        if (mMeshSelectors.AddSelector(name, others.GetSelectorMeshArray(i),
                                       others.GetSelectorConditionBP(i)))
        {
            continue;
        }
        for (size_t own = 0; own < mMeshSelectors.GetSelectorCount(); ++own)
        {
            if (mMeshSelectors.GetSelectorName(own) == name)
            {
                mMeshSelectors.SetSelector(own, others.GetSelectorMeshArray(i),
                                           others.GetSelectorConditionBP(i));
            }
        }
    }
    for (const LODSelector& selector : added.mLodSelectors.GetSelectors())
    {
        mLodSelectors.AddLODSelector(selector);
    }
}
}
