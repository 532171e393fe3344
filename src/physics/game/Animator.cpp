#include "physics/game/Animator.h"

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "physics/world/World.h"
#include "renderanim/model/RenderModelInstance.h"

using Math::Matrix43f;
using Phy::MotionType;

namespace GamePhy
{
namespace
{
const Matrix43f* FindBone(const RunTimeStruct::Buffer& pose, const RunTimeStruct::Ref& member)
{
    return member.type == RunTimeStruct::GetTypeInfo_Math_Matrix43f()
               ? static_cast<const Matrix43f*>(pose.GetVoidPtr(member))
               : nullptr;
}
}

Animator::Animator(Phy::World& world, uint32_t spec, const Inv::ResourceRef& blueprint,
                   ra::RenderModelInstance& instance, Phy::AnimatorData::Listener listener,
                   const Matrix43f& transform)
    : mWorld(world), mBodies(blueprint, listener), mInstance(instance), mModel(instance.GetModelResource()),
      mTransform(transform)
{
    Transition(GetBlueprint().FindRigKey(), transform);
    Listen();
    OnSystemSpecChanged(spec);
}

Animator::Animator(const Animator& source, ra::RenderModelInstance& instance,
                   Phy::AnimatorData::Listener listener)
    : SystemSpecObserver(), Listener(), copiesRigs(source.copiesRigs),
      allowsRigCommands(source.allowsRigCommands), mWorld(source.mWorld),
      mBodies(source.mBodies.GetBlueprint(), listener), mInstance(instance),
      mModel(instance.GetModelResource()), mTransform(source.mTransform), mIsOrphan(!source.copiesRigs)
{
    if (copiesRigs)
    {
        mWorld.CloneAnimatorData(source.mBodies, mTransform, mBodies);
        Summarize();
    }
    Listen();
}

Animator::~Animator()
{
    mWorld.RemoveAnimatorData(mBodies);
    if (auto* model = mModel.Data<ra::RenderModel>())
    {
        model->RemoveListener(this);
    }
    if (auto* blueprint = mBodies.GetBlueprint().Data<Phy::BluePrint>())
    {
        blueprint->RemoveReloadListener(this, &OnBlueprintReplaced);
    }
}

void Animator::OnSystemSpecChanged(uint32_t spec)
{
    static const dca::Key state = dca::GetKey("PhysicsSystemSpec"), on = dca::GetKey("On"),
                          off = dca::GetKey("Off");
    mInstance.GetData().SetState(state, spec == 0 ? off : on, &mInstance.GetContext());
}

// Files that change -----------------------------------------------------------------------------------------

void Animator::Listen()
{
    mModel.Data<ra::RenderModel>()->AddListener(this);
    mBodies.GetBlueprint().Data<Phy::BluePrint>()->AddReloadListener(this, &OnBlueprintReplaced);
}

void Animator::OnModelReplaced(const Inv::ResourceRef& replacement)
{
    OnResourcesChanged(replacement, mBodies.GetBlueprint());
}

void Animator::OnBlueprintReplaced(void* context, const Inv::ResourceRef& replacement)
{
    Animator& self = *static_cast<Animator*>(context);
    self.OnResourcesChanged(self.mModel, replacement);
}

void Animator::OnResourcesChanged(const Inv::ResourceRef& model, const Inv::ResourceRef& blueprint)
{
    if (blueprint != mBodies.GetBlueprint())
    {
        mWorld.RebindAnimatorData(mBodies, blueprint);
    }
    mModel = model;
    Summarize();
    if (mInstance.GetModelResource() != model)
    {
        dbWarningfAux(Phy::WarningChannel,
                      "Physics animator: multiple consecutive render model changes detected! Final result "
                      "may be wrong! [blueprint:%s]",
                      mBodies.GetBlueprintName());
    }
}

// From the pose to the bodies -------------------------------------------------------------------------------

void Animator::SetWorldTransform(const Matrix43f& transform)
{
    mTransform = transform;
    if (!std::exchange(mIsPlacementPending, false))
    {
        return;
    }
    for (const std::unique_ptr<Phy::Entity>& entity : mBodies.GetEntities())
    {
        if (!entity->HasBody())
        {
            mIsPlacementPending = true;
            entity->SetTransform(GetTransformFromPose(*entity).value_or(transform));
            entity->Activate();
        }
    }
}

void Animator::SetPhysicsEnabled(bool isEnabled)
{
    if (isEnabled == mIsEnabled)
    {
        return;
    }
    for (const std::unique_ptr<Phy::Entity>& entity : mBodies.GetEntities())
    {
        if (isEnabled)
        {
            SyncFromPose(*entity, 0);
        }
        else if (entity->GetMotionType() == MotionType::Keyframed)
        {
            entity->Activate();
        }
        entity->SetFlag(Phy::Entity::PassesThrough, !isEnabled);
    }
    mIsEnabled = isEnabled;
}

void Animator::FetchForUpdate(int updatesBefore) const
{
    if (updatesBefore == 5)
    {
        Prefetch(this, sizeof *this);
        return;
    }
    const std::span<const std::unique_ptr<Phy::Entity>> entities = mBodies.GetEntities();
    if (updatesBefore == 4)
    {
        Prefetch(entities.data(), entities.size_bytes());
        return;
    }
    for (const std::unique_ptr<Phy::Entity>& entity : entities)
    {
        if (updatesBefore == 3)
        {
            Prefetch(entity.get(), sizeof *entity);
        }
        else
        {
            entity->FetchMotion(updatesBefore);
        }
    }
}

void Animator::Update(float seconds)
{
    if (NeedsUpdate())
    {
        mIsDirty = false;
        for (const std::unique_ptr<Phy::Entity>& entity : mBodies.GetEntities())
        {
            SyncFromPose(*entity, seconds);
        }
    }
}

std::optional<Matrix43f> Animator::GetTransformFromPose(const Phy::Entity& entity) const
{
    const RunTimeStruct::Ref& member = entity.GetNode()->pose.bone;
    const Matrix43f *posed = FindBone(mInstance.GetPose(), member),
                    *atRest = FindBone(GetModel().GetRefPose(), member);
    return posed && atRest ? std::optional(Matrix43::InvertAffine(*atRest) * *posed * mTransform)
                           : std::nullopt;
}

void Animator::SyncFromPose(Phy::Entity& entity, float seconds)
{
    if (entity.GetMotionType() != MotionType::Keyframed && !entity.HasFlag(Phy::Entity::WantsSync))
    {
        return;
    }
    entity.SetFlag(Phy::Entity::WantsSync, false);
    if (const std::optional<Matrix43f> transform = GetTransformFromPose(entity))
    {
        if (mIsEnabled)
        {
            entity.SetTransformFromMatrix(*transform, seconds + mWorld.GetLag());
        }
        else
        {
            PlaceWithChildren(entity, *transform);
        }
    }
}

/// What dangles from a body that jumps would be torn after it.
void Animator::PlaceWithChildren(Phy::Entity& entity, const Matrix43f& transform)
{
    entity.SetTransform(transform);
    entity.Activate();
    for (const Phy::SlotHandle slot : GetBlueprint().dependencies.Get(entity.GetNode()->slot)->childBodies)
    {
        Phy::Entity* child = mBodies.GetEntity(slot);
        if (child && child->GetMotionType() == MotionType::Dynamic && !child->HasFlag(Phy::Entity::WantsSync))
        {
            PlaceWithChildren(*child, transform);
        }
    }
}

const BitArray& Animator::GetMotionRecord() const
{
    static const BitArray none;
    return mSummary & HasKeyframed ? mKeyframedMembers : none;
}

// From the bodies to the pose -------------------------------------------------------------------------------

const Phy::Entity* Animator::FindRoot() const
{
    for (const Phy::RigidBodyNode* node : GetBlueprint().rootBodies)
    {
        if (const Phy::Entity* entity = mBodies.GetEntityOfNode(node))
        {
            return entity;
        }
    }
    // A model without bones goes as a whole with its only body.
    const Phy::Entity* first = mBodies.GetEntities().begin()->get();
    return mIsOrphan || (mBodies.GetEntities().size() == 1 && first->GetNode()->boneIndex < 0) ? first
                                                                                               : nullptr;
}

Animator::PoseChange Animator::ApplyPoseToModel()
{
    if (!mIsEnabled || !(mSummary & (HasDynamic | HasFixed)))
    {
        return PoseChange::None;
    }
    const ra::Skeleton* skeleton = GetModel().GetSkeleton();
    const size_t count = mBodies.GetEntities().size();
    if (const Phy::Entity* root = mSummary & HasKeyframed ? nullptr : FindRoot())
    {
        mTransform = root->GetTransform();
        if (count == 1)
        {
            const Phy::RigidBodyNode& node = *root->GetNode();
            if (Matrix43f* bone = FindBoneForChange(node.pose.bone))
            {
                WriteBone(node, *bone,
                          node.boneIndex >= 0 ? skeleton->GetBone(size_t(node.boneIndex)).model
                                              : Math::Identity43);
            }
            return PoseChange::Transform;
        }
    }
    if (!skeleton)
    {
        if (count > 1)
        {
            dbWarningfAux(
                Phy::WarningChannel,
                "ERROR -- Physics animator contains multiple (%u) rigid bodies but no skeleton! [Model: %s]",
                unsigned(count), GetModel().GetName() ? GetModel().GetName() : "<unknown>");
        }
        return PoseChange::None;
    }

    const Matrix43f toModel = Matrix43::InvertAffine(mTransform);
    bool hasMoved = false;
    for (const std::unique_ptr<Phy::Entity>& entity : mBodies.GetEntities())
    {
        const Phy::RigidBodyNode& node = *entity->GetNode();
        if (Matrix43f* bone = entity->GetMotionType() == MotionType::Keyframed
                                  ? nullptr
                                  : FindBoneForChange(node.pose.bone))
        {
            WriteBone(node, *bone,
                      *FindBone(GetModel().GetRefPose(), node.pose.bone) * entity->GetTransform() * toModel);
            hasMoved |= entity->GetMotionType() == MotionType::Dynamic;
        }
    }
    return hasMoved ? PoseChange::TransformAndShape : PoseChange::Transform;
}

Matrix43f* Animator::FindBoneForChange(const RunTimeStruct::Ref& member)
{
    return FindBone(mInstance.GetPose(), member)
               ? static_cast<Matrix43f*>(mInstance.GetPoseForChange().GetVoidPtr(member))
               : nullptr;
}

void Animator::WriteBone(const Phy::RigidBodyNode& node, Matrix43f& bone, const Matrix43f& value)
{
    if (bone != value) // a body at rest must not add up rounding in its followers
    {
        const Matrix43f move = Matrix43::InvertAffine(std::exchange(bone, value)) * value;
        MoveFollowers(*GetBlueprint().dependencies.Get(node.slot), move);
    }
}

/// The bones that hang on a body, down to the next bodies that are in play.
void Animator::MoveFollowers(const Phy::BluePrint::Dependency& body, const Matrix43f& move)
{
    for (const int bone : body.followingBones)
    {
        MoveBone(bone, move);
    }
    for (const Phy::SlotHandle slot : body.childBodies)
    {
        const Phy::BluePrint::Dependency& child = *GetBlueprint().dependencies.Get(slot);

        // Several bodies may share a bone. One in play keeps it, and of the others only the first moves it.
        const auto isAhead = [&](Phy::SlotHandle other) {
            return GetBlueprint().dependencies.Get(other)->boneIndex == child.boneIndex &&
                   (mBodies.HasEntity(other) || other.index < slot.index);
        };
        if (std::ranges::none_of(body.childBodies, isAhead))
        {
            MoveBone(child.boneIndex, move);
            MoveFollowers(child, move);
        }
    }
}

void Animator::MoveBone(int index, const Matrix43f& move)
{
    const Dictionary::Key member = GetModel().GetSkeleton()->GetBone(size_t(index)).poseKey;
    if (Matrix43f* bone = FindBoneForChange({member, 1, RunTimeStruct::GetTypeInfo_Math_Matrix43f()}))
    {
        *bone = *bone * move;
    }
}

// Rigs ------------------------------------------------------------------------------------------------------

void Animator::Summarize()
{
    const RunTimeStruct::Layout& layout = GetModel().GetPoseLayout();
    mSummary = 0;
    mKeyframedMembers = BitArray(uint32_t(layout.GetMemberCount()));
    for (const std::unique_ptr<Phy::Entity>& entity : mBodies.GetEntities())
    {
        mSummary |= 1u << uint32_t(entity->GetMotionType());
        entity->SetFlag(Phy::Entity::PassesThrough, !mIsEnabled);
        if (entity->GetMotionType() == MotionType::Keyframed)
        {
            mKeyframedMembers.Set(uint32_t(layout.GetMemberIndex(entity->GetNode()->pose.bone.key)), true);
        }
    }
}

void Animator::RigAdd(Dictionary::Key rig, const Matrix43f& transform, bool syncsDynamic)
{
    AssertMainThread();
    mCurrentRig = rig;
    const auto [before, after] = mWorld.AddRig(mBodies.GetBlueprint(), rig, transform, mBodies);
    Summarize();
    mIsPlacementPending |= after > before;
    for (const std::unique_ptr<Phy::Entity>& entity : std::span(mBodies.GetEntities()).subspan(before))
    {
        const std::optional<Matrix43f> posed = GetTransformFromPose(*entity);
        if (!posed)
        {
            continue;
        }
        entity->SetPositionAndRotation(MathPrim::QuaternionFromMatrix(*posed), posed->row[3]);
        if (entity->GetMotionType() == MotionType::Dynamic)
        {
            entity->SetFlag(Phy::Entity::WantsSync, syncsDynamic);
            mIsDirty = true;
        }
    }
}

void Animator::RigSubtract(Dictionary::Key rig)
{
    AssertMainThread();
    mWorld.RemoveRig(mBodies.GetBlueprint(), rig, mBodies);
    Summarize();
}

bool Animator::Transition(Dictionary::Key rig, const Matrix43f& transform)
{
    if (!rig || rig == mCurrentRig)
    {
        return bool(rig);
    }
    mTransform = transform;
    if (!mBodies.IsEmpty())
    {
        Phy::AnimatorData old(mBodies.GetBlueprint());
        Phy::Entities entities;
        Phy::Constraints constraints;
        mBodies.DetachAll(entities, constraints);
        for (std::unique_ptr<Phy::Entity>& entity : entities)
        {
            old.AttachEntity(entity, entity->GetNode());
        }
        for (std::unique_ptr<Phy::Constraint>& constraint : constraints)
        {
            old.AddConstraintInstance(constraint);
        }
        mWorld.TransferRig(mBodies.GetBlueprint(), rig, old, mBodies);
        mWorld.RemoveAnimatorData(old);
    }
    RigAdd(rig, transform, true);
    return true;
}

bool Animator::StealAndTransition(Animator* source, Dictionary::Key rig, const Matrix43f& transform)
{
    AssertMainThread();
    if (!source || !rig)
    {
        dbWarningfAux(Phy::WarningChannel,
                      "INTERNAL ERROR -- StealAndTransition: Either passed in animator ptr [%u] was invalid, "
                      "or rig key were invalid, or weak ptr to world was null [%u]",
                      unsigned(reinterpret_cast<uintptr_t>(source)),
                      unsigned(reinterpret_cast<uintptr_t>(&mWorld)));
        return false;
    }
    if (source->mBodies.GetBlueprint() != mBodies.GetBlueprint())
    {
        return false;
    }
    if (!mBodies.IsEmpty())
    {
        dbWarningfAux(Phy::WarningChannel,
                      "INTERNAL ERROR -- StealAndTransition: 'This' animator data is NOT empty!");
        return false;
    }
    mTransform = transform;
    mWorld.TransferRig(mBodies.GetBlueprint(), rig, source->mBodies, mBodies);
    source->Summarize();
    Summarize();
    return true;
}

void Animator::ReleaseBodies()
{
    mWorld.RemoveAnimatorData(mBodies);
    Summarize();
}
}
