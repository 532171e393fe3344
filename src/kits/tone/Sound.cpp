#include "kits/tone/Sound.h"

#include "kits/tone/SoundRandom.h"

namespace tonekit
{
Sound::Sound(std::shared_ptr<const Patch> from) : patch(std::move(from))
{
    controls.mValues.resize(patch->channels.size());
}

void Sound::Start(double now, double delay, double fadeIn)
{
    clip = patch->PickClip();
    mStartPitch = std::lerp(patch->lowestPitch, patch->highestPitch, GetSoundRandom().GetUnitInclusive());
    mPitch = mStartPitch;
    playing = true;
    mTime = -delay;
    mSince = now;
    mFilePosition = mFileSince = 0;
    mFadeIn = fadeIn;
    mLeavesAt = Never;
    FindEnd();
}

void Sound::Leave(double now, double delay, double fade)
{
    if (IsPaused())
    {
        End(); // it is out of earshot, and needn't fade
        return;
    }
    mLeavesAt = std::max(GetTime(now), 0.0) + delay;
    mFadeOut = fade;
    FindEnd();
}

void Sound::SetPaused(double now, bool alone, bool withAll)
{
    mTime = GetTime(now);
    mSince = now;
    pausedAlone = alone;
    pausedWithAll = withAll;
}

void Sound::FindEnd()
{
    mEnd = mLeavesAt + mFadeOut;
    if (!patch->isLooping())
    {
        mEnd = std::min(mEnd, mFileSince + (clip->length - mFilePosition) / mPitch);
    }
}

uint32_t Sound::GetCursor(double now) const
{
    return IsActive(now) ? uint32_t(uint64_t(std::max(GetTime(now), 0.0) * 1000)) : 0;
}

double Sound::GetPosition(double now) const
{
    const double position = GetFilePosition(GetTime(now));
    return patch->isLooping() ? std::fmod(position, clip->length) : position;
}

Hearing Sound::Hear(double now, const std::vector<float>& globals)
{
    Hearing hearing{.gain = patch->volume * volume,
                    .pitch = mStartPitch,
                    .inWorld = inWorld,
                    .position = position,
                    .velocity = velocity,
                    .near = patch->near,
                    .far = patch->far};
    for (size_t i = 0; i < patch->channels.size(); ++i)
    {
        const Channel& channel = patch->channels[i];
        const float value = channel.global >= 0 ? globals[size_t(channel.global)] : controls.getData(int(i));
        float& steered = channel.steered == Steered::Volume  ? hearing.gain
                         : channel.steered == Steered::Pitch ? hearing.pitch
                                                             : hearing.lowpass;
        steered *= channel.curve.At(value);
    }
    hearing.pitch = std::clamp(hearing.pitch, 0.1f, 4.0f);
    hearing.lowpass = std::clamp(hearing.lowpass, 0.0f, 1.0f);

    const double time = GetTime(now);
    if (hearing.pitch != mPitch)
    {
        // Only the rest of the file is played at the new pitch. Measured from the start, the sound would jump
        // in the file, and end too early or too late.
        mFilePosition = GetFilePosition(time);
        mFileSince = std::max(time, 0.0);
        mPitch = hearing.pitch;
        FindEnd();
    }

    const double in = time < 0 ? 0 : mFadeIn > 0 ? time / mFadeIn : 1;
    const double out = time <= mLeavesAt ? 1 : mFadeOut > 0 ? 1 - (time - mLeavesAt) / mFadeOut : 0;
    hearing.gain *= float(std::clamp(in, 0.0, 1.0) * std::clamp(out, 0.0, 1.0));
    hearing.gain = std::clamp(hearing.gain, 0.0f, 1.0f);
    return hearing;
}
}
