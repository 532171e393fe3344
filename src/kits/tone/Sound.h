#pragma once

#include "kits/tone/Output.h"

namespace tonekit
{
/// One sound from its start to its end, as a function of the clock. `now` is in seconds and never goes back.
///
/// It has two times: its own, which the cursor shows, and the position in the file, which runs faster or
/// slower with the pitch.
struct alignas(64) Sound
{
    explicit Sound(std::shared_ptr<const Patch> from);

    /// Begins after `delay` seconds and rises to its volume within `fadeIn`.
    void Start(double now, double delay = 0, double fadeIn = 0);

    /// Falls silent within `fade` seconds, `delay` from now, and ends.
    void Leave(double now, double delay, double fade);
    void End() { playing = false; }

    /// Either kind of pause holds it.
    void SetPaused(double now, bool alone, bool withAll);
    bool IsPaused() const { return pausedAlone || pausedWithAll; }

    bool IsActive(double now) const { return playing && GetTime(now) < mEnd; }
    bool IsLeaving() const { return mLeavesAt < Never; }
    uint32_t GetCursor(double now) const; // milliseconds

    /// Where in the file it is, in seconds; for a loop within its length.
    double GetPosition(double now) const;

    /// Takes over what the channels ask for and answers how it sounds now, volume groups and distance left
    /// out.
    Hearing Hear(double now, const std::vector<float>& globals);

    static constexpr double Never = std::numeric_limits<double>::infinity();

private:
    // A battle has hundreds, and each is asked several times a frame whether it still plays. Whatever that
    // takes lies in one line of the cache.
    double mTime = 0, mSince = 0; // its own time at a moment of the clock; below 0 before it begins
    double mEnd = 0;              // of its own time

public:
    bool playing = false;
    bool pausedAlone = false, pausedWithAll = false;
    bool inWorld = false;
    float volume = 1;
    Voice* voice = nullptr; // while it is heard
    Math::Vector3f position{}, velocity{};
    int group = 0; // in the volume groups
    ControlSource controls;
    const std::shared_ptr<const Patch> patch;
    std::shared_ptr<const Clip> clip; // of this start

private:
    double GetTime(double now) const { return mTime + (IsPaused() ? 0 : now - mSince); }
    double GetFilePosition(double time) const
    {
        return mFilePosition + std::max(time - mFileSince, 0.0) * mPitch;
    }

    void FindEnd(); // whenever something changes that it follows from

    double mFilePosition = 0, mFileSince = 0; // position in the file at a moment of its own time
    float mStartPitch = 1, mPitch = 1;
    double mFadeIn = 0;
    double mLeavesAt = Never, mFadeOut = 0;
};
}
