#pragma once

#include <optional>

#include "kits/tone/Tone.h"
#include "nis/playback/PlayerParts.h"

/// A tone and a flash at the same moment, by which the sound and the frames of a capture are lined up.
class TwoPop
{
public:
    explicit TwoPop(NIS::ScreenFadeHolder& screen);
    ~TwoPop() { tonekit::free(mTone); }

    /// Both last until Stop. False without the sound.
    bool Start();
    void Stop();

private:
    NIS::ScreenFadeHolder& mScreen;
    tonekit::ContainerRef mTone;
    std::optional<MathPrim::PackedColour> mColourBefore; // while it flashes
};
