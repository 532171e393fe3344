#pragma once

#include <cstdint>
#include <memory>

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct AVStream;
struct SwsContext;

/// What DivxGetLastError answers.
enum class MovieError : uint32_t
{
    None = 1000,
    Missing,
    NoMovie,
    Unusual, // size, rate or length out of bounds
    Damaged,
    BadCall
};

/// Frees what libav has made.
struct MovieDeleter
{
    void operator()(AVCodecContext* codec) const;
    void operator()(AVFormatContext* file) const;
    void operator()(AVFrame* frame) const;
    void operator()(AVPacket* packet) const;
    void operator()(SwsContext* scaler) const;
};

/// One movie file and its decoder.
class MovieReader
{
public:
    static constexpr int MaxSide = 4096; // pixels

    /// Null, and the error, when it can't be used.
    static std::unique_ptr<MovieReader> Open(const char* path, MovieError& error);

    int GetWidth() const { return mWidth; }
    int GetHeight() const { return mHeight; }
    double GetRate() const { return mRate; } // frames a second
    uint32_t GetFrameCount() const { return mFrameCount; }

    /// Writes the frame as B, G, R, A. False: the file is damaged there, and nothing was written.
    bool ReadFrame(uint32_t index, uint8_t* pixels);

private:
    template<class T> using Owned = std::unique_ptr<T, MovieDeleter>;

    /// A decoded frame and its place in the movie.
    struct DecodedFrame
    {
        Owned<AVFrame> frame;
        int64_t index = -1; // -1: empty
    };

    MovieReader();
    MovieError Start(const char* path);
    MovieError OpenDecoder();
    bool ReadSize();
    bool DecodeTo(int64_t index);
    bool GoBefore(int64_t index);
    bool DecodeNext();
    bool Convert(const AVFrame& frame, uint8_t* pixels);

    Owned<AVFormatContext> mFile;
    Owned<AVCodecContext> mCodec;
    Owned<SwsContext> mScaler;
    Owned<AVPacket> mPacket;
    AVStream* mStream = nullptr;
    DecodedFrame mShown, mNext; // the next one is kept when it was decoded too early
    int mWidth = 0, mHeight = 0;
    double mRate = 0;
    uint32_t mFrameCount = 0;
};
