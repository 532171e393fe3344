#include "kits/tone/Output.h"

#include "kits/fault/Fault.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

namespace tonekit
{
namespace
{
constexpr int PieceCount = 4;       // what a voice has ahead must outlast the slowest feeding, once a second
constexpr double PieceLength = 0.4; // seconds
constexpr double FadeTime = 0.05;   // in which the mixer has certainly taken the gain of 0
constexpr double LongestWay = 0.5;  // from here to the ears, in seconds

LPALGENFILTERS alGenFilters;
LPALFILTERI alFilteri;
LPALFILTERF alFilterf;

/// The world looks along +z, OpenAL along -z.
void Set(ALuint source, ALenum what, const Math::Vector3f& v)
{
    alSource3f(source, what, v.x, v.y, -v.z);
}

void SetSamples(ALuint buffer, const Samples& samples)
{
    alBufferData(buffer, samples.channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.values.data(),
                 ALsizei(samples.values.size() * sizeof(samples.values[0])), samples.rate);
}

ALuint MakeBuffer(const Samples& samples)
{
    ALuint buffer = 0;
    alGenBuffers(1, &buffer);
    SetSamples(buffer, samples);
    return buffer;
}

int GetInteger(ALuint source, ALenum what)
{
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
}
}

Samples StreamReader::Read(double from)
{
    if (!mFile)
    {
        mFile = std::make_unique<SoundFile>(mPath);
    }
    if (from >= 0)
    {
        mFile->Seek(mLoops ? std::fmod(from, mFile->GetLength()) : from);
    }

    const auto wanted = size_t(PieceLength * mFile->GetRate());
    Samples piece;
    mFile->Read(wanted, piece);
    if (mLoops && piece.GetFrames() < wanted && mFile->Seek(0))
    {
        mFile->Read(wanted - piece.GetFrames(), piece);
    }
    return piece;
}

Voice::Voice(unsigned source, unsigned filter) : mSource(source), mFilter(filter)
{
    alSourcef(mSource, AL_ROLLOFF_FACTOR, 1);
}

void Voice::Play(unsigned buffer, double from, bool loops, const Hearing& hearing)
{
    Release();
    alSourcei(mSource, AL_BUFFER, ALint(buffer));
    alSourcei(mSource, AL_LOOPING, loops);
    alSourcef(mSource, AL_SEC_OFFSET, float(from));
    Start(hearing);
    alSourcePlay(mSource);
}

void Voice::Play(std::shared_ptr<StreamReader> reader, const Hearing& hearing)
{
    Release();
    if (!mHasPieces)
    {
        mPieces.resize(PieceCount);
        alGenBuffers(PieceCount, mPieces.data());
        mHasPieces = true;
    }
    alSourcei(mSource, AL_LOOPING, false);
    mReader = std::move(reader);
    mDrained = false;
    Start(hearing);
}

void Voice::Start(const Hearing& hearing)
{
    mState = Playing;
    mHearing = {.gain = -1, .pitch = -1, .lowpass = -1}; // so that everything is set anew
    alSourcei(mSource, AL_SOURCE_RELATIVE, !hearing.inWorld);
    alSource3f(mSource, AL_POSITION, 0, 0, 0);
    alSource3f(mSource, AL_VELOCITY, 0, 0, 0);
    alSourcef(mSource, AL_REFERENCE_DISTANCE, hearing.inWorld ? hearing.near : 1);
    alSourcef(mSource, AL_MAX_DISTANCE, hearing.inWorld ? hearing.far : 2);
    SetHearing(hearing);
}

void Voice::SetHearing(const Hearing& hearing)
{
    if (hearing == mHearing)
    {
        return;
    }
    if (hearing.gain != mHearing.gain)
    {
        alSourcef(mSource, AL_GAIN, hearing.gain);
    }
    if (hearing.pitch != mHearing.pitch)
    {
        alSourcef(mSource, AL_PITCH, hearing.pitch);
    }
    if (hearing.lowpass != mHearing.lowpass && mFilter)
    {
        alFilterf(mFilter, AL_LOWPASS_GAINHF, hearing.lowpass);
        alSourcei(mSource, AL_DIRECT_FILTER, ALint(hearing.lowpass < 1 ? mFilter : AL_FILTER_NULL));
    }
    if (hearing.inWorld && hearing.position != mHearing.position)
    {
        Set(mSource, AL_POSITION, hearing.position);
    }
    if (hearing.inWorld && hearing.velocity != mHearing.velocity)
    {
        Set(mSource, AL_VELOCITY, hearing.velocity);
    }
    mHearing = hearing;
}

void Voice::Cut(double now)
{
    alSourcef(mSource, AL_GAIN, 0);
    EndBy(now + FadeTime);
}

void Voice::PlayOut(double now)
{
    EndBy(now + LongestWay);
}

void Voice::EndBy(double time)
{
    mState = Ending;
    mEnd = time;
    mReader.reset();
}

void Voice::Release()
{
    alSourceStop(mSource);
    CollectPlayed();
    alSourcei(mSource, AL_BUFFER, 0);
    mReader.reset();
    mState = Free;
}

void Voice::CollectPlayed()
{
    if (!mHasPieces || GetInteger(mSource, AL_SOURCE_TYPE) != AL_STREAMING)
    {
        return;
    }
    for (int played = GetInteger(mSource, AL_BUFFERS_PROCESSED); played > 0; --played)
    {
        ALuint piece = 0;
        alSourceUnqueueBuffers(mSource, 1, &piece);
        mPieces.push_back(piece);
    }
}

std::shared_ptr<StreamReader> Voice::WantsMore(bool& isEmpty)
{
    if (mState != Playing || !mReader || mDrained)
    {
        return nullptr;
    }
    CollectPlayed();
    isEmpty = mPieces.size() == PieceCount;
    return mPieces.empty() ? nullptr : mReader;
}

bool Voice::Feed(const std::shared_ptr<StreamReader>& reader, const Samples& piece)
{
    if (mReader != reader || mPieces.empty())
    {
        return false;
    }
    if (piece.values.empty())
    {
        mDrained = true;
        return false;
    }
    SetSamples(mPieces.back(), mHearing.inWorld && piece.channels == 2 ? ToMono(piece) : piece);
    alSourceQueueBuffers(mSource, 1, &mPieces.back());
    mPieces.pop_back();
    if (GetInteger(mSource, AL_SOURCE_STATE) != AL_PLAYING)
    {
        alSourcePlay(mSource);
    }
    return !mPieces.empty();
}

bool Output::OpenDevice(Kind kind, int rate)
{
    const ALCint card[] = {ALC_FREQUENCY, rate, 0};
    const ALCint memory[] = {ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_FREQUENCY,
                             rate,
                             0};
    if (kind == Memory)
    {
        const auto openMemory = reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(
            alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
        mDevice = openMemory(nullptr);
    }
    else
    {
        mDevice = alcOpenDevice(nullptr);
    }
    mContext = mDevice ? alcCreateContext(mDevice, kind == Memory ? memory : card) : nullptr;
    return mContext && alcMakeContextCurrent(mContext);
}

bool Output::Open(Kind kind, int rate, int voices)
{
    if (kind == None || !OpenDevice(kind, rate))
    {
        Close();
        return false;
    }
    if (alcIsExtensionPresent(mDevice, ALC_EXT_EFX_NAME))
    {
        alGenFilters = reinterpret_cast<LPALGENFILTERS>(alGetProcAddress("alGenFilters"));
        alFilteri = reinterpret_cast<LPALFILTERI>(alGetProcAddress("alFilteri"));
        alFilterf = reinterpret_cast<LPALFILTERF>(alGetProcAddress("alFilterf"));
        alGenFilters(1, &mFilter);
        alFilteri(mFilter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    }
    alDistanceModel(AL_LINEAR_DISTANCE_CLAMPED);
    alGetError();
    for (int i = 0; i < voices; ++i)
    {
        ALuint source = 0;
        alGenSources(1, &source);
        if (alGetError() != AL_NO_ERROR)
        {
            break;
        }
        mVoices.push_back(std::make_unique<Voice>(source, mFilter));
    }
    dbTracef("SOUND -- %s, %d voices", alcGetString(mDevice, ALC_DEVICE_SPECIFIER), GetVoiceCount());
    return true;
}

void Output::Close()
{
    for (auto& voice : mVoices)
    {
        voice->Release();
        alDeleteSources(1, &voice->mSource);
        alDeleteBuffers(ALsizei(voice->mPieces.size()), voice->mPieces.data());
    }
    mVoices.clear();
    for (auto& [clip, kept] : mKept)
    {
        alDeleteBuffers(1, &kept.asStored);
        if (kept.mono != kept.asStored)
        {
            alDeleteBuffers(1, &kept.mono);
        }
    }
    mKept.clear();
    mFilter = 0; // goes with its device
    if (mContext)
    {
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(mContext);
        mContext = nullptr;
    }
    if (mDevice)
    {
        alcCloseDevice(mDevice);
        mDevice = nullptr;
    }
}

void Output::Render(float* out, int frames)
{
    static const auto render =
        reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
    render(mDevice, out, frames);
}

void Output::Keep(const std::shared_ptr<const Clip>& clip, const Samples& samples)
{
    const unsigned asStored = MakeBuffer(samples);
    const unsigned mono = samples.channels == 2 ? MakeBuffer(ToMono(samples)) : asStored;
    mKept[clip.get()] = {clip, asStored, mono};
}

unsigned Output::GetBuffer(const std::shared_ptr<const Clip>& clip, bool mono) const
{
    const auto found = mKept.find(clip.get());
    if (found == mKept.end())
    {
        return 0;
    }
    if (mono)
    {
        return found->second.mono;
    }
    return found->second.asStored;
}

void Output::SetListener(const Math::Vector3f& position, const Math::Vector3f& forward,
                         const Math::Vector3f& up)
{
    const float directions[] = {forward.x, forward.y, -forward.z, up.x, up.y, -up.z};
    alListener3f(AL_POSITION, position.x, position.y, -position.z);
    alListenerfv(AL_ORIENTATION, directions);
}

void Output::SetGain(float gain)
{
    alListenerf(AL_GAIN, gain);
}

Voice* Output::TakeVoice()
{
    Voice* best = nullptr;
    for (const auto& voice : mVoices)
    {
        if (voice->mState == Voice::Free)
        {
            return voice.get();
        }
        if (voice->mState == Voice::Ending && (!best || voice->mEnd < best->mEnd))
        {
            best = voice.get();
        }
    }
    return best;
}

void Output::Update(double now)
{
    for (const auto& voice : mVoices)
    {
        const bool over = voice->mState == Voice::Ending &&
                          (now >= voice->mEnd || GetInteger(voice->mSource, AL_SOURCE_STATE) == AL_STOPPED);
        if (over)
        {
            voice->Release();
        }
    }
}
}
