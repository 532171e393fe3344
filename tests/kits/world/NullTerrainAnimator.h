/*
 * Implements the terrain animator with calls that do nothing and keep no state.
 */
#pragma once

#include "kits/world/Animator.h"

/// A ground on which no action runs.
class NullTerrainAnimator : public TerrainAnimatorInterface
{
public:
    int StartAction(dca::Key, const Math::Matrix43f*, uint8_t, float) override { return 0; }
    void StopAction(int) override {}
    // Fits StartAction, which starts nothing: whoever waits for an action to end needn't wait.
    bool IsActionRunning(int) const override { return false; }
    void SetActionTransform(int, const Math::Matrix43f*) override {}
    void SignalAction(int, int) override {}
    void SetActionParameter(dca::Key, dca::Key) override {}
    void SetTargetVisual(dca::Key, EntityAnimator*) override {}
    void SetTargetTransform(dca::Key, const Math::Matrix43f*) override {}
};
