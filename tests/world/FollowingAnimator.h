#pragma once

#include <string>

#include "kits/world/Animator.h"

/// Stands where its entity stands, without a visual.
class FollowingAnimator : public EntityAnimator
{
public:
    FollowingAnimator(const char* name, const Math::Matrix43f& transform) : mName(name), mTransform(transform)
    {}

    void SetVisible(bool visible) override { mIsVisible = visible; }
    bool IsVisible() const override { return mIsVisible; }
    const char* GetVisualName() const override { return mName.c_str(); }

    void SetTransform(const Math::Matrix43f* transform, bool, float) override { mTransform = *transform; }
    bool GetTransform(Math::Matrix43f& out) const override
    {
        out = mTransform;
        return true;
    }

    void SetVisualSaved(bool) override {}
    void SetMotionScale(float) override {}
    void Reserved() override {}
    void SetEvent(dca::Key) override {}
    void SetState(dca::Key, dca::Key, float) override {}
    void SetVariable(dca::Key, float, bool) override {}
    void SetUpdatesEnabled(bool) override {}
    int StartAction(dca::Key, uint8_t, float, const Math::Matrix43f*, bool) override { return 0; }
    void StopAction(int) override {}
    void SetActionParameter(dca::Key, dca::Key) override {}
    void SetTargetVisual(dca::Key, EntityAnimator*) override {}
    void SetTargetTransform(dca::Key, const Math::Matrix43f*) override {}
    void SetMaterial(int) override {}

private:
    std::string mName;
    Math::Matrix43f mTransform;
    bool mIsVisible = true;
};

class FollowingAnimatorFactory : public AnimatorFactoryInterface
{
public:
    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& transform, int) override
    {
        return new FollowingAnimator(name, transform);
    }
    EntityAnimator* CloneAnimator(EntityAnimator* animator) override
    {
        Math::Matrix43f transform = Math::Identity43;
        animator->GetTransform(transform);
        return new FollowingAnimator(animator->GetVisualName(), transform);
    }

    /// Saves nothing, and reads over whatever richer animators have saved.
    EntityAnimator* LoadAnimator(Chunky&, const char* name, const Math::Matrix43f* transform) override
    {
        return new FollowingAnimator(name, transform ? *transform : Math::Identity43);
    }
    bool SkipAnimator(Chunky&) override { return true; }
    void SaveAnimator(Chunky&, EntityAnimator*) override {}

    void DestroyAnimator(EntityAnimator* animator) override
    {
        if (animator)
        {
            animator->Notify(&IEntityAnimatorObserver::OnAnimatorGone, animator);
            delete animator;
        }
    }
    void ReleaseAnimator(EntityAnimator* animator) override { DestroyAnimator(animator); }
};
