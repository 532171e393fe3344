#pragma once

#include <memory>
#include <unordered_map>

#include "simvis/dispatch/AnimatorDispatchListener.h"

class AnimatorVisual;
class VisBehaviour;

/// Gives every visual of the dispatch a behaviour, and hands it what the simulation says.
class SimVisListener final : public AnimatorDispatchListener
{
public:
    SimVisListener();
    ~SimVisListener() override;

    void Update(float) override {}
    void EndFrame() override {}
    void VisualAdded(VisualId id, Visual* visual, const char*) override { VisualAdded(id, visual); }
    void VisualAdded(VisualId id, Visual* visual) override;
    void VisualDestroyed(VisualId id, Visual*) override;
    void VisualReleased(VisualId id, Visual* visual) override { VisualDestroyed(id, visual); }
    void SetAnimator(VisualId id, EntityAnimator* animator) override;
    void AnimatorCreated(VisualId id, AnimatorUpdateContext* context) override;
    void SetFloat(VisualId id, float motionScale) override;
    void SetVisible(VisualId id, bool isVisible) override;
    void SetMaterial(VisualId id, Visual*, int material) override;
    void SetTransform(VisualId id, Visual*, const Math::Matrix43f* transform, bool interpolate,
                      float duration) override;
    void SetEvent(VisualId id, Visual*, dca::Key event) override;
    void SetState(VisualId id, Visual*, dca::Key state, dca::Key value, float delay) override;
    void SetVariable(VisualId id, Visual*, dca::Key variable, float value, bool interpolate) override;
    int StartAction(VisualId id, Visual*, dca::Key action, uint8_t option, float time,
                    const Math::Matrix43f* source) override;
    void ActionStarted(VisualId, Visual*, dca::Key, uint8_t, int) override {}
    void StopAction(VisualId id, Visual*, int actionId) override;
    void SetActionParameter(VisualId id, Visual*, dca::Key parameter, dca::Key value) override;
    void SetTargetVisual(VisualId id, Visual*, dca::Key target, VisualId targetId,
                         Visual* targetVisual) override;
    void SetTargetTransform(VisualId id, Visual*, dca::Key target, const Math::Matrix43f* transform) override;

private:
    VisBehaviour* Find(VisualId id) const;
    AnimatorVisual* FindAnimatorVisual(VisualId id) const;

    std::unordered_map<VisualId, std::unique_ptr<VisBehaviour>> mBehaviours;
};
