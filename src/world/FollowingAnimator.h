#pragma once

#include "kits/world/Animator.h"

/// Makes animators without a picture: they stand where their entity stands and remember what they were told.
/// For matches that nobody watches.
class FollowingAnimatorFactory : public AnimatorFactoryInterface
{
public:
    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& transform, int flag) override;
    EntityAnimator* CloneAnimator(EntityAnimator* animator) override;

    /// Saves nothing, and reads over whatever richer animators have saved.
    EntityAnimator* LoadAnimator(Chunky& in, const char* name, const Math::Matrix43f* transform) override;
    bool SkipAnimator(Chunky&) override { return true; }
    void SaveAnimator(Chunky&, EntityAnimator*) override {}

    void DestroyAnimator(EntityAnimator* animator) override;
    void ReleaseAnimator(EntityAnimator* animator) override { DestroyAnimator(animator); }
};
