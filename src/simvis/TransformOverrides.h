#pragma once

#include "simvis/AnimatorVisual.h"

/// A marker of a visual, and a marker of one of the targets in its context.
struct MarkerLink
{
    AnimatorVisual* visual;
    int selfMarker;
    int target; // -1: the visual's own context
    int targetMarker;

    /// In the world. False when the target or its marker is gone.
    bool GetTargetTransform(Math::Matrix43f& out) const;
};

/// Keeps the one marker exactly on the other. Without its target the visual stands at the world's origin.
class AnimatorWelder final : public AnimatorVisual::TransformOverride
{
public:
    explicit AnimatorWelder(const MarkerLink& link) : mLink(link) {}

    bool Update(float) override { return true; }
    bool GetTransform(Math::Matrix43f& out) override;

private:
    MarkerLink mLink;
};

/// Begins with the one marker at the place of the other, and glides to where the visual belongs.
class AnimatorInterpolator final : public AnimatorVisual::TransformOverride
{
public:
    AnimatorInterpolator(const MarkerLink& link, float seconds)
        : mLink(link), mDuration(seconds), mRemaining(seconds)
    {}

    bool Update(float seconds) override;
    bool GetTransform(Math::Matrix43f& out) override;

private:
    MarkerLink mLink;
    float mDuration, mRemaining;
    Math::Vector3f mOffset{}; // at the beginning
};
