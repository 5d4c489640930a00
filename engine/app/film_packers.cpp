#include "engine/app/film_packers.h"

#include <algorithm>

namespace engine::film {
namespace {

using Frame = std::unique_ptr<AVFrame, Freed<av_frame_free>>;

// The unit of time in films whose pictures come at irregular times. Players know this one best.
constexpr AVRational kLiveTick{1, 90'000};

}  // namespace

int Check(int result, const char* what) {
    char why[AV_ERROR_MAX_STRING_SIZE] = {};
    if (result >= 0) return result;
    av_strerror(result, why, sizeof why);
    throw Error(std::string(what) + ": " + why);
}

// ---- Each of them

Packer::Packer(const AVCodec* encoder, const char* what) : codec_(avcodec_alloc_context3(Need(encoder, what))) {
    Need(codec_.get(), what)->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;  // MP4 keeps it apart from the packets
}

void Packer::Open(const char* what) {
    Check(avcodec_open2(codec_.get(), nullptr, nullptr), what);
    Check(avcodec_parameters_from_context(parameters_.get(), codec_.get()), what);
}

void Packer::Encode(const AVFrame* frame, const Take& take) {
    Check(avcodec_send_frame(codec_.get(), frame), "The encoder refuses a frame");
    for (;;) {
        const int result = avcodec_receive_packet(codec_.get(), packet_.get());
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
        Check(result, "The encoder failed");
        take(*packet_);
    }
}

// ---- Pictures

const AVCodec* PicturePacker::Encoder() {
    const AVCodec* const known = avcodec_find_encoder_by_name("libx264");
    return known ? known : avcodec_find_encoder(AV_CODEC_ID_H264);
}

PicturePacker::PicturePacker(const MovieLook& look, Pace pace) : Packer(Encoder(), "encoder for pictures"), look_(look) {
    AVCodecContext& codec = *codec_;
    const bool live = pace == Pace::Live;
    codec.width = look.width, codec.height = look.height;
    codec.pix_fmt = AV_PIX_FMT_NV12;
    codec.framerate = {look.rate, 1}, codec.time_base = live ? kLiveTick : AVRational{1, look.rate};
    codec.bit_rate = look.bitRate, codec.gop_size = 2 * look.rate;
    codec.color_range = AVCOL_RANGE_MPEG;
    codec.colorspace = AVCOL_SPC_BT709, codec.color_primaries = AVCOL_PRI_BT709, codec.color_trc = AVCOL_TRC_BT709;
    if (live) {
        codec.thread_count = 1, codec.max_b_frames = 0;
        // Limits the size, since the film must fit into its memory
        codec.rc_max_rate = look.bitRate * 5 / 4, codec.rc_buffer_size = look.bitRate * 2;
    }
    av_opt_set(codec.priv_data, "preset", live ? "ultrafast" : "veryfast", 0);  // encoders without presets ignore this
    Open("The encoder for pictures does not start");
}

void PicturePacker::Add(Span nv12, int64_t microseconds, const Take& take, bool key) {
    const std::size_t points = std::size_t(look_.width) * std::size_t(look_.height);
    if (nv12.size() != points * 3 / 2) throw ArgumentError("The picture has another size than the film", "nv12");
    auto* const bytes = reinterpret_cast<uint8_t*>(const_cast<std::byte*>(nv12.data()));  // it is only read
    const Frame frame(av_frame_alloc());
    frame->format = AV_PIX_FMT_NV12, frame->width = look_.width, frame->height = look_.height;
    frame->data[0] = bytes, frame->data[1] = bytes + points;
    frame->linesize[0] = frame->linesize[1] = look_.width;
    frame->pts = av_rescale_q(microseconds, {1, 1'000'000}, Tick());
    if (key) frame->pict_type = AV_PICTURE_TYPE_I;
    Encode(frame.get(), take);
}

// ---- Sound

SoundPacker::SoundPacker(const MovieLook& look)
    : Packer(avcodec_find_encoder(AV_CODEC_ID_AAC), "encoder for sound"), waiting_(std::size_t(look.soundChannels)) {
    AVCodecContext& codec = *codec_;
    codec.sample_fmt = AV_SAMPLE_FMT_FLTP, codec.sample_rate = look.soundRate;
    codec.bit_rate = look.soundBitRate, codec.time_base = {1, look.soundRate};
    av_channel_layout_default(&codec.ch_layout, look.soundChannels);
    Open("The encoder for sound does not start");
}

void SoundPacker::Add(std::span<const float> samples, const Take& take) {
    const std::size_t channels = waiting_.size();
    if (samples.size() % channels) throw ArgumentError("The film has other channels", "samples");
    for (std::size_t i = 0; i < samples.size(); i++) waiting_[i % channels].push_back(samples[i]);
    Send(false, take);
}

void SoundPacker::Finish(const Take& take) {
    Send(true, take);
    Encode(nullptr, take);
}

// The encoder takes blocks of its own size. Only the last may be shorter.
void SoundPacker::Send(bool all, const Take& take) {
    const std::size_t block = std::size_t(codec_->frame_size);
    std::size_t taken = 0;
    while (waiting_[0].size() - taken >= block || (all && waiting_[0].size() > taken)) {
        const Frame frame(av_frame_alloc());
        frame->format = AV_SAMPLE_FMT_FLTP, frame->sample_rate = codec_->sample_rate;
        frame->nb_samples = int(std::min(block, waiting_[0].size() - taken));
        av_channel_layout_copy(&frame->ch_layout, &codec_->ch_layout);
        for (std::size_t c = 0; c < waiting_.size(); c++)
            frame->data[c] = reinterpret_cast<uint8_t*>(waiting_[c].data() + taken);
        frame->linesize[0] = frame->nb_samples * int(sizeof(float));
        frame->pts = sent_;
        Encode(frame.get(), take);
        sent_ += frame->nb_samples, taken += std::size_t(frame->nb_samples);
    }
    for (auto& channel : waiting_) channel.erase(channel.begin(), channel.begin() + std::ptrdiff_t(taken));
}

}  // namespace engine::film
