#include "world/FollowingAnimator.h"

#include <string>

namespace
{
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
}

EntityAnimator* FollowingAnimatorFactory::CreateAnimator(const char* name, const Math::Matrix43f& transform,
                                                         int)
{
    return new FollowingAnimator(name, transform);
}

EntityAnimator* FollowingAnimatorFactory::CloneAnimator(EntityAnimator* animator)
{
    Math::Matrix43f transform = Math::Identity43;
    animator->GetTransform(transform);
    return new FollowingAnimator(animator->GetVisualName(), transform);
}

EntityAnimator* FollowingAnimatorFactory::LoadAnimator(Chunky&, const char* name,
                                                       const Math::Matrix43f* transform)
{
    return new FollowingAnimator(name, transform ? *transform : Math::Identity43);
}

void FollowingAnimatorFactory::DestroyAnimator(EntityAnimator* animator)
{
    if (animator)
    {
        animator->Notify(&IEntityAnimatorObserver::OnAnimatorGone, animator);
        delete animator;
    }
}
