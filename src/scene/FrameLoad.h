#pragma once

#include <cstdint>

/// Tells a scene when it may show once more what it drew before. The frame in which the simulation ran takes
/// longest as it is. Main thread.
class FrameLoad
{
public:
    /// Once for each frame.
    void Update(float seconds);

    /// The simulation ran in this frame, but not in those before it.
    bool IsHigh() const { return mIsHigh; }

    /// They follow each other as fast as usual screens show them.
    bool AreFramesMany() const { return mAreFramesMany; }

private:
    uint32_t mWorldFrame = 0; // of the simulation
    int mFramesSince = 0;     // it ran
    bool mIsHigh = false, mAreFramesMany = false;
};
