#include "kits/tone/SoundFile.h"

#include "kits/vault/FilePath.h"

#include <numeric>
#include <sndfile.h>

namespace tonekit
{
namespace
{
SF_VIRTUAL_IO MakeStreamAccess()
{
    SF_VIRTUAL_IO io{};
    io.get_filelen = [](void* user) { return sf_count_t(static_cast<ByteStream*>(user)->GetLength()); };
    io.tell = [](void* user) { return sf_count_t(static_cast<ByteStream*>(user)->GetPosition()); };
    io.read = [](void* out, sf_count_t n, void* user) {
        return n > 0 ? sf_count_t(static_cast<ByteStream*>(user)->Read(out, size_t(n))) : 0;
    };
    io.write = [](const void*, sf_count_t, void*) { return sf_count_t(0); };
    io.seek = [](sf_count_t offset, int whence, void* user) {
        ByteStream& stream = *static_cast<ByteStream*>(user);
        const sf_count_t base = whence == SEEK_SET   ? 0
                                : whence == SEEK_CUR ? sf_count_t(stream.GetPosition())
                                                     : sf_count_t(stream.GetLength());
        sf_count_t target = 0;
        if (__builtin_add_overflow(base, offset, &target) || target < 0)
        {
            return sf_count_t(-1);
        }
        return stream.SetPosition(uint64_t(target)) ? target : sf_count_t(-1);
    };
    return io;
}

int16_t ToSample(float value)
{
    // Written so that a value that is no number gives silence.
    if (value >= 1)
    {
        return 32767;
    }
    if (value > -1)
    {
        return int16_t(std::lrint(value * 32767));
    }
    if (value <= -1)
    {
        return -32767;
    }
    return 0;
}
}

SoundFile::SoundFile(const std::string& path) : mPath(path), mStream(FilePath::OpenStream(path, StreamRead))
{
    if (!mStream)
    {
        throw SoundError(path + ": the file is missing");
    }

    SF_VIRTUAL_IO access = MakeStreamAccess();
    SF_INFO info{};
    mFile = sf_open_virtual(&access, SFM_READ, &info, mStream.get());
    if (!mFile)
    {
        throw SoundError(path + ": " + sf_strerror(nullptr));
    }

    constexpr int MaxChannels = 8;
    const bool usable = info.channels >= 1 && info.channels <= MaxChannels && info.samplerate >= 1000 &&
                        info.samplerate <= 192000 && info.frames > 0 && info.seekable;
    if (!usable)
    {
        sf_close(mFile);
        throw SoundError(path + ": it holds no sound that can be played");
    }
    mRate = info.samplerate;
    mFrames = info.frames;
    mStoredChannels = info.channels;
    mChannels = info.channels == 2 ? 2 : 1;
}

SoundFile::~SoundFile()
{
    sf_close(mFile);
}

void SoundFile::Read(size_t frames, Samples& out)
{
    out.channels = mChannels;
    out.rate = mRate;
    mScratch.resize(frames * size_t(mStoredChannels));
    const sf_count_t got =
        std::max<sf_count_t>(sf_readf_float(mFile, mScratch.data(), sf_count_t(frames)), 0);
    if (mChannels == mStoredChannels)
    {
        const auto end = mScratch.begin() + got * mChannels;
        std::transform(mScratch.begin(), end, std::back_inserter(out.values), ToSample);
        return;
    }
    for (sf_count_t frame = 0; frame < got; ++frame)
    {
        const float* values = &mScratch[size_t(frame * mStoredChannels)];
        out.values.push_back(
            ToSample(std::accumulate(values, values + mStoredChannels, 0.0f) / float(mStoredChannels)));
    }
}

bool SoundFile::Seek(double seconds)
{
    const auto frame = sf_count_t(std::clamp(seconds * mRate, 0.0, double(mFrames)));
    return sf_seek(mFile, frame, SEEK_SET) == frame;
}

Samples ToMono(const Samples& samples)
{
    Samples mono{.channels = 1, .rate = samples.rate, .values = {}};
    mono.values.reserve(samples.GetFrames());
    for (size_t i = 0; i + 1 < samples.values.size(); i += 2)
    {
        mono.values.push_back(int16_t((samples.values[i] + samples.values[i + 1]) / 2));
    }
    return mono;
}
}
