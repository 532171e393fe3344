#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// The workshop in which the game's sounds are made: noise, waves, filters and instruments.
namespace Synth
{
constexpr int Rate = 44100;
constexpr float Turn = 6.2831853f;

using Mono = std::vector<float>;

/// 1 at the start, then half as much after every `half` seconds.
float Fall(float seconds, float half);

/// 0 to 1 within the given time, without corners.
float Rise(float seconds, float time);

/// White noise, the same for the same seed.
class Noise
{
public:
    explicit Noise(uint32_t seed) : mState(seed * 2654435761u + 1) {}
    float Next(); // -1 to 1
    float Next(float low, float high) { return low + (high - low) * (Next() + 1) / 2; }

private:
    uint32_t mState;
};

/// Lets a part of the frequencies pass.
class Filter
{
public:
    /// Resonance 0 to 1: how much the frequency itself sticks out.
    void Set(float frequency, float resonance = 0);
    void Next(float in);

    float low = 0, band = 0, high = 0; // after Next

private:
    float mG = 0.1f, mK = 2, mFirst = 0, mSecond = 0;
};

/// A sawtooth without the harsh overtones of a computed one.
class Saw
{
public:
    explicit Saw(float phase) : mPhase(phase) {}
    float Next(float frequency);

private:
    float mPhase;
};

/// Wanders between 0 and 1 like a gust, with a turn every `step` seconds or so. After `length` it repeats
/// itself.
class Drift
{
public:
    Drift(float length, float step, uint32_t seed);
    float At(float t) const;

private:
    Mono mTurns;
    float mStep;
};

/// Calls a function for each moment, in seconds.
template<class F> Mono Make(float seconds, F&& valueAt)
{
    Mono samples(size_t(seconds * Rate));
    for (size_t i = 0; i < samples.size(); ++i)
    {
        samples[i] = valueAt(float(i) / Rate);
    }
    return samples;
}

/// Lets a sound that is longer than its tape by the overlap begin where it ends: noise has no other seam.
void FadeSeam(Mono& sound, float overlap);

/// Two channels of a fixed length. When it loops, what sounds beyond the end comes in again at the start.
class Tape
{
public:
    Tape(float seconds, bool loops);

    /// pan: -1 left, 1 right.
    void Add(const Mono& sound, float at, float gain = 1, float pan = 0);

    /// A hall around everything so far. size: seconds until it has died away.
    void AddHall(float size, float gain);

    /// Brings the loudest moment to the level; warmth above 0 presses the peaks.
    void Finish(float peak, float warmth = 0);

    /// Writes in the format of the extension, .wav or .ogg. Throws std::runtime_error.
    void Save(const std::string& path, int channels) const;

    Mono left, right;

private:
    bool mLoops;
};

/// "A4" is 440 Hz. "F#3", "Bb2".
float GetPitch(std::string_view note);

/// Instruments. Each plays one note and rings out beyond its length where it would.
Mono PlayStrings(float pitch, float seconds, float brightness, uint32_t seed);
Mono PlayStaccato(float pitch, uint32_t seed);
Mono PlayHorn(float pitch, float seconds, float strength, uint32_t seed);
Mono PlayFlute(float pitch, float seconds, uint32_t seed);
Mono PlayHarp(float pitch, uint32_t seed);
Mono PlayBass(float pitch, float seconds);
Mono BeatKettledrum(float pitch, uint32_t seed);
Mono BeatSnare(float strength, uint32_t seed);
Mono ClashCymbal(uint32_t seed);
Mono RingBell(float pitch, float half);
}
