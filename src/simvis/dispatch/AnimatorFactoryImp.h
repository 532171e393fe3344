#pragma once

#include "kits/world/Animator.h"
#include "simvis/AnimatorUpdateContext.h"
#include "simvis/dispatch/AnimatorDispatchListener.h"

/// Makes the animators of the simulation and their visuals. It needs the view manager and the dispatch.
/// Main thread.
class AnimatorFactoryImp final : public AnimatorFactoryInterface
{
public:
    /// False when there is one already.
    static bool Create();
    static AnimatorFactoryImp* Get(); // null before Create and after Destroy
    static void Destroy();

    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& transform, int flag) override;
    EntityAnimator* CloneAnimator(EntityAnimator* source) override;

    /// The saved visual, unless it has another name than the one given. Else a new one, when there are a name
    /// and a transform for it.
    EntityAnimator* LoadAnimator(Chunky& in, const char* name, const Math::Matrix43f* transform) override;

    /// Destroys the saved visual; false when there was none.
    bool SkipAnimator(Chunky& in) override;
    void SaveAnimator(Chunky& out, EntityAnimator* animator) override;
    void DestroyAnimator(EntityAnimator* animator) override;
    void ReleaseAnimator(EntityAnimator* animator) override;

    /// For a visual that the dispatch has already, and that no animator holds. Null for 0.
    EntityAnimator* CreateAnimatorForVisual(VisualId id);

    AnimatorUpdateContext& GetUpdateContext() { return mContext; }

private:
    AnimatorFactoryImp() = default;
    static Visual* DeleteAnimator(EntityAnimator* animator);

    AnimatorUpdateContext mContext;
};
