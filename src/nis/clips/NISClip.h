#pragma once

#include "nis/clips/CommandContext.h"
#include "renderanim/anim/Clip.h"
#include "simvis/AnimatorUpdateContext.h"

/// Plays a recorded clip on visuals of its own. The dispatch must outlive it.
class NISClip
{
public:
    explicit NISClip(AnimatorDispatch& dispatch);
    ~NISClip();
    NISClip(const NISClip&) = delete;

    /// The clip before goes in any case. False when the file can't be read.
    bool Bind(const std::string& path);

    /// Nothing without a clip.
    void Play() { mIsPlaying = mClip != nullptr; }

    /// Back to the start; the visuals go, the clip stays.
    void Stop();

    /// Once a drawn frame. Plays one frame of the clip at most.
    void Update(float seconds);

private:
    struct Binding
    {
        const ClipTrack* track;
        VisualId visual;
    };

    void Unbind();
    void PlayFrame(Binding& binding, float from, float to);
    VisualId FindTrackVisual(uint32_t number) const;

    std::unique_ptr<Clip> mClip;
    NIS::CommandContext mCommands;
    AnimatorUpdateContext mInterpolation;
    std::vector<Binding> mBindings;
    float mElapsedTime = 0, mStepTime = 0, mInterpolationTime = 0;
    bool mIsPlaying = false;
};
