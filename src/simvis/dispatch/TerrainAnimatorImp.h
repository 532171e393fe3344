#pragma once

#include "dca/Context.h"
#include "dca/Data.h"
#include "kits/world/Animator.h"
#include "simvis/AnimatorTarget.h"

/// Runs global actions that belong to no object but to a place on the ground. The ground's visual updates
/// it. Main thread.
class TerrainAnimatorImp final : public TerrainAnimatorInterface
{
public:
    /// False when there is one already. The terrain must outlive it.
    static bool Create(const SimTerrain& terrain);
    static TerrainAnimatorImp* Get(); // null outside a match
    static void Destroy();

    /// The source is the place in the world. 0 when there is no such action.
    int StartAction(dca::Key action, const Math::Matrix43f* source, uint8_t option, float time) override;
    void StopAction(int actionId) override;
    bool IsActionRunning(int actionId) const override;
    void SetActionTransform(int actionId, const Math::Matrix43f* transform) override;
    void SignalAction(int actionId, int value) override;
    void SetActionParameter(dca::Key parameter, dca::Key value) override;
    void SetTargetVisual(dca::Key target, EntityAnimator* animator) override;
    void SetTargetTransform(dca::Key target, const Math::Matrix43f* transform) override;

    dca::Context& GetContext() { return mContext; }

    bool showActions = false; // for developers: their names, where they happen

private:
    /// It has no markers: every one of them is the place of the running action.
    class TerrainContext final : public dca::Context
    {
    public:
        explicit TerrainContext(TerrainAnimatorImp& owner) : mOwner(owner) {}

        int TriggerEvent(dca::Key action, bool allowsLooping, float time,
                         const Math::Matrix43f* source) override;
        void StopTrigger(int handle) override { mOwner.StopAction(handle); }
        int GetMarkerIndex(const char*) override { return -1; }
        bool GetMarkerTransform(int marker, Math::Matrix43f& out) override;
        bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override;

    private:
        TerrainAnimatorImp& mOwner;
    };

    explicit TerrainAnimatorImp(const SimTerrain& terrain);

    const SimTerrain& mTerrain;
    int mLastActionId = 1;
    dca::DataBP mDefinition; // empty
    dca::Data mData{mDefinition};
    TerrainContext mContext{*this};
    AnimatorTargetList mTargets;
};
