#include "scene/FrameLoad.h"

#include <utility>

#include "kits/world/World.h"

void FrameLoad::Update(float seconds)
{
    constexpr int fewestBetween = 3;
    constexpr float longestFrame = 0.018f;
    const uint32_t frame = World::Current() ? World::Current()->GetCurrentFrame() : 0;
    const bool hasSimulated = std::exchange(mWorldFrame, frame) != frame;
    mIsHigh = hasSimulated && mFramesSince >= fewestBetween;
    mFramesSince = hasSimulated ? 0 : mFramesSince + 1;
    mAreFramesMany = seconds < longestFrame;
}
