#pragma once

#include <vector>

class VisBehaviour;

/// Tells the behaviours of visuals how far the drawn frame is between two frames of the simulation, and lets
/// those that got new values take them over when a frame is complete. Main thread.
class AnimatorUpdateContext
{
public:
    /// For the next two commits: the first sets it in motion, the second brings it to rest.
    void Add(VisBehaviour* behaviour);
    void Remove(VisBehaviour* behaviour);

    /// Once for each new frame of the simulation.
    void CommitPending();

    /// 0 at the frame before the newest one, 1 at the newest. Set before the visuals are updated.
    float fraction = 0;

private:
    std::vector<VisBehaviour*> mPending, mFollowing; // both may hold one several times
    std::vector<VisBehaviour*> mCommitting;          // null: removed meanwhile
};
