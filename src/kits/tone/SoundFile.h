#pragma once

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

class ByteStream;
struct sf_private_tag;

namespace tonekit
{
/// A sound file or description that can't be used: "<file>: <reason>".
struct SoundError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// Samples in the order of time, with left before right.
struct Samples
{
    int channels = 1; // 1 or 2
    int rate = 0;     // Hz
    std::vector<int16_t> values;

    size_t GetFrames() const { return values.size() / size_t(channels); }
};

/// Reads wav, flac, ogg and whatever else libsndfile knows, through the game's own files. Files with more
/// than two channels come out as one.
class SoundFile
{
public:
    /// Throws SoundError.
    explicit SoundFile(const std::string& path);
    ~SoundFile();

    int GetRate() const { return mRate; }
    int GetChannels() const { return mChannels; }
    double GetLength() const { return double(mFrames) / mRate; } // seconds

    /// Adds up to that many frames. None at the end, and where the file is damaged.
    void Read(size_t frames, Samples& out);

    bool Seek(double seconds);

private:
    std::string mPath;
    std::unique_ptr<ByteStream> mStream;
    sf_private_tag* mFile = nullptr;
    int mRate = 0, mChannels = 0, mStoredChannels = 0;
    int64_t mFrames = 0;
    std::vector<float> mScratch;
};

/// The two channels as one.
Samples ToMono(const Samples& samples);
}
