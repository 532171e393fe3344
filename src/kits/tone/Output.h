#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/tone/Patch.h"

struct ALCdevice_struct;
struct ALCcontext_struct;

namespace tonekit
{
/// How a voice sounds at a moment.
struct Hearing
{
    float gain = 1, pitch = 1;
    float lowpass = 1;    // share of the high frequencies that passes
    bool inWorld = false; // else it comes from everywhere, and what follows has no meaning
    Math::Vector3f position{}, velocity{};
    float near = 1, far = 2;

    bool operator==(const Hearing&) const = default;
};

/// Reads a long file piece by piece. Used by one thread at a time.
class StreamReader
{
public:
    StreamReader(std::string path, bool loops) : mPath(std::move(path)), mLoops(loops) {}

    /// The next piece, from the given second on unless that is negative. Nothing at the end. Throws
    /// SoundError.
    Samples Read(double from);

private:
    std::string mPath;
    bool mLoops;
    std::unique_ptr<SoundFile> mFile;
};

/// Something that can play one file at a time.
class Voice
{
public:
    enum State
    {
        Free,
        Playing,
        Ending // no sound's any more, but not silent yet
    };

    Voice(unsigned source, unsigned filter);
    State GetState() const { return mState; }

    void Play(unsigned buffer, double from, bool loops, const Hearing& hearing);

    /// Starts with the first piece that is fed.
    void Play(std::shared_ptr<StreamReader> reader, const Hearing& hearing);
    void SetHearing(const Hearing& hearing);

    /// Silence, without a click.
    void Cut(double now);

    /// Its sound is over by the clock; what is still on its way to the ears comes out.
    void PlayOut(double now);

    /// The reader of a voice that wants more, else null. isEmpty: nothing is left to play.
    std::shared_ptr<StreamReader> WantsMore(bool& isEmpty);

    /// False: it is full, or plays something else by now.
    bool Feed(const std::shared_ptr<StreamReader>& reader, const Samples& piece);

private:
    friend class Output;
    void Start(const Hearing& hearing);
    void EndBy(double time);
    void Release();
    void CollectPlayed();

    unsigned mSource, mFilter; // filter: 0 when there is none
    State mState = Free;
    double mEnd = 0; // when it must be free; counts while Ending
    Hearing mHearing;
    std::shared_ptr<StreamReader> mReader;
    std::vector<unsigned> mPieces; // buffers that wait for samples
    bool mHasPieces = false, mDrained = false;
};

/// The sound card, or none. Only one may be open. All calls under one lock.
class Output
{
public:
    enum Kind
    {
        Card,
        Memory, // Render gives what a card would play
        None    // as on a machine without one
    };

    ~Output() { Close(); }

    /// False: there is no card.
    bool Open(Kind kind, int rate, int voices);
    void Close();
    bool IsOpen() const { return mContext != nullptr; }

    /// Stereo, left before right, -1 to 1.
    void Render(float* out, int frames);

    /// Keeps the samples until Close.
    void Keep(const std::shared_ptr<const Clip>& clip, const Samples& samples);

    /// 0 for a clip that isn't kept. Only with one channel can a sound come from a direction.
    unsigned GetBuffer(const std::shared_ptr<const Clip>& clip, bool mono) const;

    void SetListener(const Math::Vector3f& position, const Math::Vector3f& forward, const Math::Vector3f& up);
    void SetGain(float gain);

    int GetVoiceCount() const { return int(mVoices.size()); }

    /// A voice for a new sound. Null when all are playing.
    Voice* TakeVoice();

    /// Frees the voices that have ended.
    void Update(double now);

private:
    struct Kept
    {
        std::shared_ptr<const Clip> clip; // so that no other one gets its address
        unsigned asStored, mono;
    };

    bool OpenDevice(Kind kind, int rate);

    ALCdevice_struct* mDevice = nullptr;
    ALCcontext_struct* mContext = nullptr;
    unsigned mFilter = 0;
    std::vector<std::unique_ptr<Voice>> mVoices;
    std::map<const Clip*, Kept> mKept;
};
}
