#pragma once

#include <cfloat>
#include <vector>

#include "simvis/AnimatorTarget.h"
#include "simvis/Visual.h"

class AnimatorUpdateContext;
class AnimatorVisual;

/// Moves a visual smoothly through the frames of the simulation and hands their values to its model.
///
/// Transforms and variables lie in a ring of three: the visual runs from the previous to the current one,
/// while the simulation fills the incoming one. Commit turns the ring. Update may run on a worker thread;
/// everything else belongs to the main thread.
class VisBehaviour final : public Visual::Behaviour
{
public:
    /// Becomes the behaviour of the visual, which must outlive it. Only an animator visual takes states,
    /// variables and events; any other is just moved.
    explicit VisBehaviour(Visual& visual);
    ~VisBehaviour() override;
    VisBehaviour(const VisBehaviour&) = delete;
    VisBehaviour& operator=(const VisBehaviour&) = delete;

    bool Update(float seconds) override;
    void Attach(Visual*) override {}

    /// A frame of the simulation is complete. True while values are still changing.
    bool Commit();

    void SetContext(AnimatorUpdateContext* context);

    /// duration: the share of a frame in which it gets there. Without interpolation it is there at once.
    void SetTransform(const Math::Matrix43f& transform, bool interpolate, float duration);
    Math::Matrix43f GetInterpolatedTransform() const;

    void SetVariable(dca::Key variable, float value, bool interpolate);

    /// A delayed state comes after so many seconds, but with the second commit at the latest.
    void SetState(dca::Key state, dca::Key value, float delay);
    void SetEvent(dca::Key event);
    void SetVisible(bool isVisible);

    /// Frames a second: turns the way of a frame into a speed.
    void SetMotionScale(float scale);

    AnimatorVisual* GetAnimatorVisual() const { return mAnimatorVisual; }
    AnimatorTargetList& GetTargets() { return mTargets; }

private:
    struct Variable
    {
        dca::Key name;
        int definition; // place among the model's variables, -1 for none
        float values[3];
    };

    struct DelayedState
    {
        dca::Key state, value;
        float delay; // seconds left
        bool isDue;  // has seen one commit
    };

    void ScheduleCommit();
    bool SetVariableValue(dca::Key variable, float value, bool interpolate);
    void InterpolateVariables(float fraction);
    void ApplyVariable(Variable& variable, float from, float to, float fraction);
    void ApplyState(dca::Key state, dca::Key value);
    void CountDownStates(float seconds);
    void ApplyDueStates();
    bool UpdateMotionVariables(bool isMoving);
    bool UpdateTerrainStates();
    void UpdateActionReasons();

    Visual& mVisual;
    AnimatorVisual* const mAnimatorVisual; // the same object, or null
    AnimatorUpdateContext* mContext = nullptr;
    bool mIsVisible = true;
    float mMotionScale = 1;

    int mPrevious = 0, mCurrent = 1, mIncoming = 2;
    Math::Matrix43f mTransforms[3] = {Math::Identity43, Math::Identity43, Math::Identity43};
    float mDurations[3] = {};
    bool mIsMoving = false; // from the previous transform to the current one
    std::vector<Variable> mVariables;
    std::vector<DelayedState> mDelayedStates;
    AnimatorTargetList mTargets;

    // As last sent; at first something that is never computed.
    float mVelocity = -1, mDirection = 360, mTurnRate = FLT_MAX;
    bool mHasTerrainMaterialState = false;
    dca::Key mTerrainMaterial;
};
