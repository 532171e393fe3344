#pragma once

#include "kits/world/Animator.h"
#include "simvis/dispatch/AnimatorDispatchListener.h"

/// The simulation's hold on a visual: passes everything on to the dispatch. Deleted directly, it leaves the
/// visual to the view and tells no observer.
class AnimatorImp final : public EntityAnimator
{
public:
    /// Becomes the only owner of the id.
    AnimatorImp(VisualId id, AnimatorUpdateContext& context);
    ~AnimatorImp() override;

    // While updates are off, visibility, transforms, events, states and variables are dropped.
    void SetVisible(bool isVisible) override;
    bool IsVisible() const override { return mIsVisible; }
    void SetVisualSaved(bool isSaved) override;
    const char* GetVisualName() const override;
    void SetMotionScale(float scale) override;
    void Reserved() override {}
    void SetTransform(const Math::Matrix43f* transform, bool interpolate, float duration) override;
    bool GetTransform(Math::Matrix43f& out) const override;
    void SetEvent(dca::Key event) override;
    void SetState(dca::Key state, dca::Key value, float delay) override;
    void SetVariable(dca::Key variable, float value, bool interpolate) override;
    void SetUpdatesEnabled(bool isEnabled) override { mAreUpdatesEnabled = isEnabled; }
    int StartAction(dca::Key action, uint8_t option, float time, const Math::Matrix43f* source,
                    bool force) override;
    void StopAction(int actionId) override;
    void SetActionParameter(dca::Key parameter, dca::Key value) override;
    void SetTargetVisual(dca::Key target, EntityAnimator* other) override;
    void SetTargetTransform(dca::Key target, const Math::Matrix43f* transform) override;
    void SetMaterial(int material) override;

    /// Lets go of the visual, which is not saved any more. Null when there was none.
    Visual* ReleaseVisual();

    // 0 and null for null, for animators of another kind and for those without a visual.
    static VisualId GetVisualId(const EntityAnimator* animator);
    static Visual* GetVisual(const EntityAnimator* animator);

private:
    VisualId mId;
    bool mIsVisible = true;
    bool mAreUpdatesEnabled = true;
};
