#include "kits/movie/MovieWriter.h"

extern "C"
{
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

struct MovieWriter::State
{
    int width, height, rate;
    int bitRate = 4'000'000, keyDistance = 30;
    int64_t frames = 0;
    AVFormatContext* file = nullptr;
    AVCodecContext* codec = nullptr;
    AVStream* stream = nullptr;
    AVFrame* frame = nullptr;
    AVPacket* packet = nullptr;
    SwsContext* scaler = nullptr;
};

MovieWriter::MovieWriter(int width, int height, int framesPerSecond)
    : mState(new State{.width = width, .height = height, .rate = framesPerSecond})
{}

MovieWriter::~MovieWriter()
{
    State& s = *mState;
    avcodec_free_context(&s.codec);
    av_frame_free(&s.frame);
    av_packet_free(&s.packet);
    sws_freeContext(s.scaler);
    if (s.file)
    {
        avio_closep(&s.file->pb);
        avformat_free_context(s.file);
    }
}

void MovieWriter::SetQuality(int bitRate, int keyDistance)
{
    mState->bitRate = bitRate;
    mState->keyDistance = keyDistance;
}

bool MovieWriter::Open(const std::string& path)
{
    State& s = *mState;
    av_log_set_level(AV_LOG_QUIET);
    const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
    if (!encoder || avformat_alloc_output_context2(&s.file, nullptr, nullptr, path.c_str()) < 0)
    {
        return false;
    }
    s.codec = avcodec_alloc_context3(encoder);
    s.codec->width = s.width;
    s.codec->height = s.height;
    s.codec->time_base = {1, s.rate};
    s.codec->pix_fmt = AV_PIX_FMT_YUV420P;
    s.codec->bit_rate = s.bitRate;
    s.codec->gop_size = s.keyDistance;
    s.codec->thread_count = 1;
    // the coarser steps that the encoder would stop at turn skies into stripes
    s.codec->qmin = 1;
    av_opt_set_int(s.codec->priv_data, "lmin", FF_QP2LAMBDA, 0);
    s.codec->flags |= AV_CODEC_FLAG_BITEXACT |
                      (s.file->oformat->flags & AVFMT_GLOBALHEADER ? AV_CODEC_FLAG_GLOBAL_HEADER : 0);
    s.file->flags |= AVFMT_FLAG_BITEXACT;
    s.stream = avformat_new_stream(s.file, nullptr);
    if (avcodec_open2(s.codec, encoder, nullptr) < 0 ||
        avcodec_parameters_from_context(s.stream->codecpar, s.codec) < 0)
    {
        return false;
    }
    s.stream->time_base = s.codec->time_base;
    s.stream->avg_frame_rate = {s.rate, 1};

    s.packet = av_packet_alloc();
    s.frame = av_frame_alloc();
    s.frame->width = s.width;
    s.frame->height = s.height;
    s.frame->format = s.codec->pix_fmt;
    s.scaler = sws_getContext(s.width, s.height, AV_PIX_FMT_BGRA, s.width, s.height, s.codec->pix_fmt,
                              SWS_BILINEAR, nullptr, nullptr, nullptr);
    return s.scaler && av_frame_get_buffer(s.frame, 0) >= 0 &&
           avio_open(&s.file->pb, path.c_str(), AVIO_FLAG_WRITE) >= 0 &&
           avformat_write_header(s.file, nullptr) >= 0;
}

bool MovieWriter::Add(const std::vector<uint8_t>& pixels)
{
    State& s = *mState;
    if (pixels.size() != size_t(s.width) * size_t(s.height) * 4 || av_frame_make_writable(s.frame) < 0)
    {
        return false;
    }
    const uint8_t* const planes[] = {pixels.data()};
    const int strides[] = {s.width * 4};
    sws_scale(s.scaler, planes, strides, 0, s.height, s.frame->data, s.frame->linesize);
    s.frame->pts = s.frames++;
    return avcodec_send_frame(s.codec, s.frame) >= 0 && WritePackets();
}

bool MovieWriter::Finish()
{
    State& s = *mState;
    return avcodec_send_frame(s.codec, nullptr) >= 0 && WritePackets() && av_write_trailer(s.file) >= 0 &&
           avio_closep(&s.file->pb) >= 0;
}

bool MovieWriter::WritePackets()
{
    State& s = *mState;
    while (avcodec_receive_packet(s.codec, s.packet) >= 0)
    {
        av_packet_rescale_ts(s.packet, s.codec->time_base, s.stream->time_base);
        if (av_interleaved_write_frame(s.file, s.packet) < 0)
        {
            return false;
        }
    }
    return true;
}
