#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kits/calc/BitArray.h"
#include "physics/game/SystemSpecManager.h"
#include "physics/world/AnimatorData.h"
#include "renderanim/model/RenderModel.h"

namespace Phy
{
class World;
}

namespace ra
{
class RenderModelInstance;
}

namespace GamePhy
{
/// Ties one model instance to the bodies of a blueprint. Keyframed bodies follow the animated pose, dynamic
/// ones drive it, fixed ones stay where they were put. The instance's state "PhysicsSystemSpec" says "On" or
/// "Off".
///
/// Rigs are changed on the main thread, never during a step. SetWorldTransform and ApplyPoseToModel touch
/// only its own bodies, and may run on the worker that updates its visual.
class Animator final : public SystemSpecObserver, private ra::RenderModel::Listener
{
public:
    /// Bits of the summary: some body is of that kind.
    enum MotionBit : uint32_t
    {
        HasFixed = 1,
        HasKeyframed = 2,
        HasDynamic = 4
    };

    enum class PoseChange
    {
        None = 0,
        Transform = 1,        // the model is to take GetWorldTransform
        TransformAndShape = 2 // and has other bounds
    };

    /// With the blueprint's default rig. World and instance outlive it.
    Animator(Phy::World& world, uint32_t spec, const Inv::ResourceRef& blueprint,
             ra::RenderModelInstance& instance, Phy::AnimatorData::Listener listener,
             const Math::Matrix43f& transform);

    /// With bodies like the source's; or, unless that copies its rigs, as an orphan without any.
    Animator(const Animator& source, ra::RenderModelInstance& instance, Phy::AnimatorData::Listener listener);
    ~Animator() override;

    void OnSystemSpecChanged(uint32_t spec) override;

    // Each frame --------------------------------------------------------------------------------------------

    /// Bodies that are not in the world yet go along.
    void SetWorldTransform(const Math::Matrix43f& transform);
    const Math::Matrix43f& GetWorldTransform() const { return mTransform; }

    /// Off, its bodies touch nothing but the ground, keyframed ones jump to the pose, and the pose is left
    /// alone.
    void SetPhysicsEnabled(bool isEnabled);
    bool IsPhysicsEnabled() const { return mIsEnabled; }

    /// After the pose was animated: the keyframed bodies head for it.
    void Update(float seconds);
    bool NeedsUpdate() const { return mIsDirty || (mSummary & HasKeyframed); }

    /// Asks for the memory that its bodies' motion takes, with 5, then 4 to 1: each time for what lies behind
    /// the last.
    void FetchForUpdate(int updatesBefore) const;

    /// Writes the dynamic and fixed bodies into the pose.
    PoseChange ApplyPoseToModel();

    /// The members of the pose that keyframed bodies follow; empty without any.
    const BitArray& GetMotionRecord() const;
    uint32_t GetMotionSummary() const { return mSummary; }
    bool IsSimulating() const { return mSummary & HasDynamic; }

    // Rigs --------------------------------------------------------------------------------------------------

    /// New bodies are placed by the pose. syncsDynamic: dynamic ones start with the speed of the animation.
    void RigAdd(Dictionary::Key rig, const Math::Matrix43f& transform, bool syncsDynamic);
    void RigSubtract(Dictionary::Key rig);

    /// The bodies that both rigs have go on as they were. False for the invalid key.
    bool Transition(Dictionary::Key rig, const Math::Matrix43f& transform);

    /// Takes those of a rig's bodies that the source has. It must have none itself, and the same blueprint.
    bool StealAndTransition(Animator* source, Dictionary::Key rig, const Math::Matrix43f& transform);
    void ReleaseBodies();

    const Phy::AnimatorData& GetBodies() const { return mBodies; }
    const Phy::BluePrint& GetBlueprint() const { return *mBodies.GetBlueprint().Data<Phy::BluePrint>(); }
    bool IsOrphan() const { return mIsOrphan; }

    bool copiesRigs = true;
    bool allowsRigCommands = true;

private:
    void Listen();
    void OnModelReplaced(const Inv::ResourceRef& replacement) override;
    static void OnBlueprintReplaced(void* self, const Inv::ResourceRef& replacement);
    void OnResourcesChanged(const Inv::ResourceRef& model, const Inv::ResourceRef& blueprint);

    void Summarize();
    std::optional<Math::Matrix43f> GetTransformFromPose(const Phy::Entity& entity) const;
    void SyncFromPose(Phy::Entity& entity, float seconds);
    void PlaceWithChildren(Phy::Entity& entity, const Math::Matrix43f& transform);
    const Phy::Entity* FindRoot() const;
    void WriteBone(const Phy::RigidBodyNode& node, Math::Matrix43f& bone, const Math::Matrix43f& value);
    void MoveFollowers(const Phy::BluePrint::Dependency& body, const Math::Matrix43f& move);
    void MoveBone(int bone, const Math::Matrix43f& move);
    Math::Matrix43f* FindBoneForChange(const RunTimeStruct::Ref& member);
    const ra::RenderModel& GetModel() const { return *mModel.Data<ra::RenderModel>(); }

    Phy::World& mWorld;
    Phy::AnimatorData mBodies;
    ra::RenderModelInstance& mInstance;
    Inv::ResourceRef mModel; // that it listens to
    uint32_t mSummary = 0;
    Math::Matrix43f mTransform = Math::Identity43;
    BitArray mKeyframedMembers;
    Dictionary::Key mCurrentRig;
    bool mIsEnabled = true, mIsOrphan = false;
    bool mIsDirty = false; // some dynamic body wants to be synced
    bool mIsPlacementPending = false;
};
}
