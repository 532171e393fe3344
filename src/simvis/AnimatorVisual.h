#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kits/core/Inv.h"
#include "kits/core/RunTimeStruct.h"
#include "physics/game/PhysicsVisual.h"
#include "simvis/Visual.h"
#include "simvis/vehicles/EngineSound.h"

class AnimatorBlueprint;
class VehiclePhysics;

namespace dca
{
class Context;
class Data;
}

namespace GamePhy
{
class ContactManager;
}

namespace ra
{
class RenderModelInstance;
}

namespace Viz
{
struct Record;
}

/// A model in the world: the visible form of an entity, or of a thing that is only there to be seen. It owns
/// the model's instance and all that moves it besides its behaviour: rigid bodies, a vehicle's springs, a
/// weld to another object, a borrowed skeleton.
///
/// Update, UpdatePose and UpdateTransform may run on a worker, after those of the visuals that it hangs on;
/// commands that fall due meanwhile wait for UpdateMarkers. Everything else belongs to the main thread.
class AnimatorVisual final : public Visual, public GamePhy::PhysicsVisual, private VisualObserver
{
public:
    /// Has the last word on where the visual stands.
    class TransformOverride
    {
    public:
        virtual ~TransformOverride() = default;

        /// False: it has ended and is deleted.
        virtual bool Update(float seconds) = 0;

        /// What it writes is used, whatever it answers.
        virtual bool GetTransform(Math::Matrix43f& out) = 0;
    };

    enum class CloneMode
    {
        WithoutPhysics = 1,
        WithPhysics = 2 // for parts that break off
    };

    /// The blueprint must have a model. Bit 0 of the flag: without physics.
    AnimatorVisual(int index, Inv::ResourceRef blueprint, int flag, const Math::Matrix43f& transform);

    /// In the source's pose and place, and with its values. instanceMode: a ra::RenderModelInstance::Mode.
    AnimatorVisual(int index, const AnimatorVisual& source, CloneMode mode, int instanceMode);
    ~AnimatorVisual() override;

    void Init() override;

    /// After Init: starts the model, and the springs of a vehicle.
    void PostLoad();
    void Refresh() override;

    void Update(float seconds) override;
    void UpdatePose() override;
    void UpdatePhysics(float seconds) override;
    void UpdateTransform() override;
    void UpdateMarkers() override;
    void Render(const Viz::View& view) override;
    void RenderCaster(const Viz::View& view) override;
    void FetchForDraw(int drawsBefore) const override;
    void FetchForUpdate(uint8_t phase, int updatesBefore) const override;

    bool IsInFrustum(const MathPrim::Frustum& frustum) const override;
    bool TestPoint(const MathPrim::Spheref& place) const override;
    bool IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance,
                              bool precise) const override;
    MathPrim::OBBf GetShape() const override;
    void OnEnterView() override;
    void OnLeaveView() override;
    bool IsInView() const { return mIsInView; }

    const char* GetName() const override;
    int GetLayer(int viewClass) const override;
    void SetLayer(int viewClass, int layer);
    void SetRainSplashes(ra::RainSplashesIntersectionInterface* splashes) override
    {
        mRainSplashes = splashes;
    }

    /// The bounds and the visuals that borrow its skeleton go along.
    void SetTransform(const Math::Matrix43f& transform) override;

    /// Tells the views where to look for it: as if it stood there.
    void UpdateBounds(const Math::Matrix43f& transform);

    /// The next update measures the posed model anew.
    void ForceUpdate();

    /// For animations that carry the model far from its place: the bounds follow its first bone.
    void SetBoundsTracking(bool isOn);

    int GetMarkerIndex(const char* name) const override;
    bool GetMarkerTransform(int marker, Math::Matrix43f& out) const override;
    bool QueryPoint(const MathPrim::Spheref& place, Math::Vector3f& out) const override;
    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& hit, bool precise) const override;

    // Hanging on other visuals ------------------------------------------------------------------------------

    /// Moves with the bones of the visual behind a target of its behaviour; the entry is the prefix of their
    /// names. What it borrowed before is given back in any case.
    bool StealSkeleton(dca::Key target, dca::Key ignored, dca::Key entry);
    void ReleaseSkeleton();
    AnimatorVisual* GetSkeletonSource() const { return mSkeletonSource; }

    /// Replaces the one before; null ends it. The visual that it reads, if any, is updated first.
    void SetTransformOverride(std::unique_ptr<TransformOverride> override, AnimatorVisual* reads = nullptr);

    /// Its place comes from an override or a borrowed skeleton.
    bool IsCarried() const { return mOverride || mSkeletonSource; }

    // The simulation's side ---------------------------------------------------------------------------------

    /// Null for a visual that no entity stands behind.
    EntityAnimator* GetAnimator() override { return mEntityAnimator; }
    void SetEntityAnimator(EntityAnimator* animator);

    /// After anything that may have started actions: sees to it that they run, in view or not.
    void UpdateActionReasons() override;

    /// Off while the fog of war hides the entity. Its running actions are told.
    void SetPhysicsEnabled(bool isEnabled);
    bool IsPhysicsEnabled() const override { return mIsPhysicsEnabled; }

    /// The visual is to stay when its entity dies. For good.
    void SetOrphanOnDeath();

    /// The material manager's number; -1 for none.
    int GetMaterialIndex() const override { return mMaterialIndex; }
    void SetMaterialIndex(int material) { mMaterialIndex = material; }

    // Rigid bodies. They take part while it is in view and the fog of war does not hide it ------------------

    Viz::Object& GetVizObject() override { return *this; }
    GamePhy::Animator* GetPhysicsAnimator() const override { return mPhysics.get(); }
    const Inv::ResourceRef& GetPhysicsBlueprint() const override;
    void TakeMaterialOf(const PhysicsVisual& source) override;

    /// It is a part that has broken off another.
    bool IsPhysicsOrphan() const;

    // What it is made of ------------------------------------------------------------------------------------

    ra::RenderModelInstance& GetInstance() const override { return *mInstance; }
    ra::RenderModelInstance* GetModelInstance() override { return mInstance.get(); }
    dca::Data& GetData() const;
    dca::Context& GetContext() const;
    const AnimatorBlueprint& GetBlueprint() const;
    VehiclePhysics* GetVehiclePhysics() const { return mVehicle.get(); } // null unless it has springs
    float GetCullAreaScale() const { return mCullAreaScale; }
    Viz::Record& GetRecord() const;

    /// From 0 on it counts in place of the distance from the eye.
    float lodDistanceOverride = -1;

    bool logsData = false; // for developers

private:
    struct BoundsTracking
    {
        RunTimeStruct::Ref bone;
        Math::Vector3f place{}; // in the world, when the bounds were last measured
    };

    void OnVisualDeleted(const Visual* visual) override;
    void InitMaterial();
    void InitPhysics(const GamePhy::Animator* source);
    bool IsSimulating() const;
    void SwitchBodies();
    void FollowBodies();
    void Place(const Math::Matrix43f& transform);
    void CreateVehiclePhysics();
    void UpdateVehicle(float seconds);
    void UpdateEngineSound();
    void FollowSkeletonSource();
    void FollowOverride(float seconds);
    bool ReadTrackedBone(Math::Vector3f& place) const;
    void UpdateDepth();
    void Hang(AnimatorVisual*& link, AnimatorVisual* carrier);
    bool HangsOn(const AnimatorVisual& other) const;
    void RequestPhases();
    void Draw(bool isLit);
    void UpdateRainSplashes();
    MathPrim::OBBf GetShapeAt(const Math::Matrix43f& transform) const;

    const Inv::ResourceRef mBlueprint;
    std::unique_ptr<ra::RenderModelInstance> mInstance;
    EntityAnimator* mEntityAnimator = nullptr;

    std::unique_ptr<GamePhy::ContactManager> mContacts;
    std::unique_ptr<GamePhy::Animator> mPhysics; // null without bodies

    std::unique_ptr<VehiclePhysics> mVehicle;
    Math::Matrix43f mVehicleBase = Math::Identity43; // where it was put, before the springs moved it
    std::optional<EngineSound> mEngineSound;
    std::unique_ptr<TransformOverride> mOverride;
    std::optional<BoundsTracking> mBoundsTracking;

    // It is updated after these two, and before those that hang on it in either way.
    AnimatorVisual *mSkeletonSource = nullptr, *mOverrideTarget = nullptr;
    std::vector<AnimatorVisual*> mFollowers;

    bool mIsPhysicsEnabled = true, mIsInView = false, mAreLightsSelected = false, mAreBoundsDirty = false;
    bool mIsPickedPrecisely = true, mOrphanOnDeath = false;
    bool mHasPendingCommands = false; // it takes part in every update until they have run
    int mLayers[3] = {};              // by class of view
    int mMaterialIndex = -1;
    float mLastSeconds = 0; // for which its actions have not been moved on yet
    float mSingleBoneSkinningDistance = 0;
    float mCullAreaScale = 1;
    ra::RainSplashesIntersectionInterface* mRainSplashes = nullptr;
    int mSplashCooldown = 0; // frames
};
