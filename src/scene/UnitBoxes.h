#pragma once

#include <memory>

#include "kits/world/Animator.h"
#include "viz/Factory.h"
#include "viz/Observer.h"

/// Shows every entity as a box of its size in the colour of its side. For units whose models are not there.
///
/// As the simulation's maker of animators it is installed at SimInterfaceImp, and outlives the match. Without
/// a view manager there are no pictures.
class UnitBoxes : public AnimatorFactoryInterface, private Viz::Observer
{
public:
    /// Registers the boxes with the view manager, for all names below "art\models".
    UnitBoxes();

    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& transform, int flag) override;
    EntityAnimator* CloneAnimator(EntityAnimator* animator) override;

    // Saved games get no pictures; what others have saved is passed over.
    EntityAnimator* LoadAnimator(Chunky& in, const char* name, const Math::Matrix43f* transform) override;
    bool SkipAnimator(Chunky&) override { return true; }
    void SaveAnimator(Chunky&, EntityAnimator*) override {}

    void DestroyAnimator(EntityAnimator* animator) override;
    void ReleaseAnimator(EntityAnimator* animator) override { DestroyAnimator(animator); }

private:
    void OnObjectAdded(Viz::Object&) override {}
    void OnObjectRemoved(Viz::Object&) override {}

    /// Tells the boxes whose they are.
    void Update(float seconds) override;
};
