#pragma once

#include <cstdint>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

class AnimatorUpdateContext;
class EntityAnimator;
class Visual;

/// Names a visual in the dispatch. Never given twice; 0 is none.
using VisualId = uint32_t;

/// Hears everything that the simulation tells its animators. Main thread.
class AnimatorDispatchListener
{
public:
    virtual ~AnimatorDispatchListener() = default;

    /// Once a frame, after the simulation.
    virtual void Update(float seconds) = 0;

    /// Once a frame, after the visuals have moved.
    virtual void EndFrame() = 0;

    // The dispatch knows the id already. Clones and loaded visuals come without a name.
    virtual void VisualAdded(VisualId id, Visual* visual, const char* name) = 0;
    virtual void VisualAdded(VisualId id, Visual* visual) = 0;

    // The dispatch has forgotten the id already. A released visual lives on in the view.
    virtual void VisualDestroyed(VisualId id, Visual* visual) = 0;
    virtual void VisualReleased(VisualId id, Visual* visual) = 0;

    // These four also come for ids that no visual has.
    virtual void SetAnimator(VisualId id, EntityAnimator* animator) = 0; // null: it has let go
    virtual void AnimatorCreated(VisualId id, AnimatorUpdateContext* context) = 0;
    virtual void SetFloat(VisualId id, float motionScale) = 0;
    virtual void SetVisible(VisualId id, bool isVisible) = 0;

    virtual void SetMaterial(VisualId id, Visual* visual, int material) = 0;
    virtual void SetTransform(VisualId id, Visual* visual, const Math::Matrix43f* transform, bool interpolate,
                              float duration) = 0;
    virtual void SetEvent(VisualId id, Visual* visual, dca::Key event) = 0;
    virtual void SetState(VisualId id, Visual* visual, dca::Key state, dca::Key value, float delay) = 0;
    virtual void SetVariable(VisualId id, Visual* visual, dca::Key variable, float value,
                             bool interpolate) = 0;

    /// The id of the action; 0 leaves it to the next listener.
    virtual int StartAction(VisualId id, Visual* visual, dca::Key action, uint8_t option, float time,
                            const Math::Matrix43f* source) = 0;

    /// To every listener, also when none of them started it.
    virtual void ActionStarted(VisualId id, Visual* visual, dca::Key action, uint8_t option,
                               int actionId) = 0;
    virtual void StopAction(VisualId id, Visual* visual, int actionId) = 0;
    virtual void SetActionParameter(VisualId id, Visual* visual, dca::Key parameter, dca::Key value) = 0;
    virtual void SetTargetVisual(VisualId id, Visual* visual, dca::Key target, VisualId targetId,
                                 Visual* targetVisual) = 0;
    virtual void SetTargetTransform(VisualId id, Visual* visual, dca::Key target,
                                    const Math::Matrix43f* transform) = 0;
};
