#include "kits/movie/MovieReader.h"

extern "C"
{
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace
{
constexpr double DecodeAhead = 2; // seconds; for more it is faster to seek

// Formats that hold a movie themselves. Others are lists of further files or addresses.
constexpr const char* Formats = "avi,mov,matroska,ogg,mpeg,mpegvideo,asf,flv,nut,m4v";

double ToDouble(AVRational value)
{
    return value.den ? av_q2d(value) : 0;
}

/// The time stamp of the beginning.
int64_t GetStart(const AVStream& stream)
{
    constexpr int64_t Sane = int64_t(1) << 60;
    return stream.start_time > -Sane && stream.start_time < Sane ? stream.start_time : 0;
}
}

void MovieDeleter::operator()(AVCodecContext* codec) const
{
    avcodec_free_context(&codec);
}

void MovieDeleter::operator()(AVFormatContext* file) const
{
    avformat_close_input(&file);
}

void MovieDeleter::operator()(AVFrame* frame) const
{
    av_frame_free(&frame);
}

void MovieDeleter::operator()(AVPacket* packet) const
{
    av_packet_free(&packet);
}

void MovieDeleter::operator()(SwsContext* scaler) const
{
    sws_freeContext(scaler);
}

MovieReader::MovieReader() : mPacket(av_packet_alloc())
{
    mShown.frame.reset(av_frame_alloc());
    mNext.frame.reset(av_frame_alloc());
}

std::unique_ptr<MovieReader> MovieReader::Open(const char* path, MovieError& error)
{
    av_log_set_level(AV_LOG_QUIET);
    std::unique_ptr<MovieReader> movie(new MovieReader);
    error = movie->Start(path);
    return error == MovieError::None ? std::move(movie) : nullptr;
}

MovieError MovieReader::Start(const char* path)
{
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    av_dict_set(&options, "format_whitelist", Formats, 0);
    AVFormatContext* file = nullptr;
    const int result = avformat_open_input(&file, (std::string("file:") + path).c_str(), nullptr, &options);
    av_dict_free(&options);
    if (result == AVERROR(ENOENT))
    {
        return MovieError::Missing;
    }
    if (result < 0)
    {
        return MovieError::NoMovie;
    }
    mFile.reset(file);
    if (avformat_find_stream_info(file, nullptr) < 0)
    {
        return MovieError::NoMovie;
    }
    const int stream = av_find_best_stream(file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (stream < 0)
    {
        return MovieError::NoMovie;
    }
    mStream = file->streams[stream];
    for (unsigned i = 0; i < file->nb_streams; ++i)
    {
        file->streams[i]->discard = int(i) == stream ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    return ReadSize() ? OpenDecoder() : MovieError::Unusual;
}

bool MovieReader::ReadSize()
{
    mWidth = mStream->codecpar->width;
    mHeight = mStream->codecpar->height;
    mRate = ToDouble(mStream->avg_frame_rate);
    if (!(mRate > 0))
    {
        mRate = ToDouble(mStream->r_frame_rate);
    }

    const double seconds = mStream->duration > 0 ? double(mStream->duration) * ToDouble(mStream->time_base)
                                                 : double(mFile->duration) / AV_TIME_BASE;
    const double frames = mStream->nb_frames > 0 ? double(mStream->nb_frames) : std::round(seconds * mRate);
    const auto isSide = [](int side) { return side >= 1 && side <= MaxSide; };
    if (!isSide(mWidth) || !isSide(mHeight) || !(mRate >= 1 && mRate <= 240) ||
        !(frames >= 1 && frames < 4e9))
    {
        return false;
    }
    mFrameCount = uint32_t(frames);
    return true;
}

MovieError MovieReader::OpenDecoder()
{
    const AVCodec* decoder = avcodec_find_decoder(mStream->codecpar->codec_id);
    if (!decoder)
    {
        return MovieError::NoMovie;
    }
    mCodec.reset(avcodec_alloc_context3(decoder));
    mCodec->max_pixels = int64_t(MaxSide) * MaxSide;
    mCodec->thread_count = 0;
    mCodec->thread_type = FF_THREAD_SLICE; // several frames at once would come late
    const bool opened = avcodec_parameters_to_context(mCodec.get(), mStream->codecpar) >= 0 &&
                        avcodec_open2(mCodec.get(), decoder, nullptr) >= 0;
    return opened ? MovieError::None : MovieError::NoMovie;
}

bool MovieReader::ReadFrame(uint32_t index, uint8_t* pixels)
{
    return DecodeTo(index) && Convert(*mShown.frame, pixels);
}

bool MovieReader::DecodeTo(int64_t index)
{
    const bool isNear =
        mShown.index >= 0 && index >= mShown.index && double(index - mShown.index) <= DecodeAhead * mRate;
    if (!isNear && !GoBefore(index))
    {
        return false;
    }
    while (mShown.index < index)
    {
        if (mNext.index < 0 && !DecodeNext())
        {
            // The number of frames may be an estimate; the last one then stands for those that don't exist.
            return mShown.index >= 0 && double(index - mShown.index) <= mRate;
        }
        if (mNext.index > index && mShown.index >= 0)
        {
            break;
        }
        std::swap(mShown, mNext);
        mNext.index = -1;
    }
    return true;
}

bool MovieReader::GoBefore(int64_t index)
{
    const int64_t start = GetStart(*mStream);
    const double ticks = std::clamp(double(index) / mRate / ToDouble(mStream->time_base), 0.0, 1e15);
    // A key frame that comes too late is no use: then everything from the start on.
    for (const int64_t target : {start + std::lround(ticks), start})
    {
        avcodec_flush_buffers(mCodec.get());
        mShown.index = mNext.index = -1;
        if (av_seek_frame(mFile.get(), mStream->index, target, AVSEEK_FLAG_BACKWARD) < 0)
        {
            continue;
        }
        if (DecodeNext() && (mNext.index <= index || target == start))
        {
            return true;
        }
    }
    return false;
}

bool MovieReader::DecodeNext()
{
    // Damaged packets are passed over: most decoders go on with the next ones.
    for (;;)
    {
        const int received = avcodec_receive_frame(mCodec.get(), mNext.frame.get());
        if (received == AVERROR_EOF)
        {
            return false;
        }
        if (received >= 0)
        {
            break;
        }
        const int read = av_read_frame(mFile.get(), mPacket.get());
        if (read >= 0 && mPacket->stream_index == mStream->index)
        {
            avcodec_send_packet(mCodec.get(), mPacket.get());
        }
        else if (read < 0 && avcodec_send_packet(mCodec.get(), nullptr) < 0)
        {
            return false;
        }
        av_packet_unref(mPacket.get());
    }
    const int64_t time = mNext.frame->best_effort_timestamp;
    const double seconds = (double(time) - double(GetStart(*mStream))) * ToDouble(mStream->time_base);
    mNext.index = time == AV_NOPTS_VALUE ? mShown.index + 1
                                         : std::lround(std::clamp(seconds * mRate, 0.0, double(mFrameCount)));
    return true;
}

bool MovieReader::Convert(const AVFrame& frame, uint8_t* pixels)
{
    const auto format = AVPixelFormat(frame.format);
    mScaler.reset(sws_getCachedContext(mScaler.release(), frame.width, frame.height, format, mWidth, mHeight,
                                       AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!mScaler)
    {
        return false;
    }
    const int* colours = sws_getCoefficients(frame.colorspace);
    sws_setColorspaceDetails(mScaler.get(), colours, frame.color_range == AVCOL_RANGE_JPEG, colours, 1, 0,
                             1 << 16, 1 << 16);
    uint8_t* const planes[4] = {pixels};
    const int strides[4] = {mWidth * 4};
    if (sws_scale(mScaler.get(), frame.data, frame.linesize, 0, frame.height, planes, strides) <= 0)
    {
        return false;
    }

    const AVPixFmtDescriptor* description = av_pix_fmt_desc_get(format);
    if (description && description->flags & AV_PIX_FMT_FLAG_ALPHA)
    {
        for (size_t i = 3; i < size_t(mWidth) * size_t(mHeight) * 4; i += 4)
        {
            pixels[i] = 255;
        }
    }
    return true;
}
