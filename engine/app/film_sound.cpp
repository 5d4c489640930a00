#include "engine/app/film_sound.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/app/ffmpeg.h"

namespace engine {
namespace {

constexpr int kMostChannels = 8, kLeastRate = 8'000, kMostRate = 192'000;

// Reads a sample as a number, whatever its format. Channels may lie in separate arrays or side by side.
float SampleAt(const AVFrame& frame, int channels, int channel, int place) {
    const bool isPlanar = av_sample_fmt_is_planar(AVSampleFormat(frame.format));
    const uint8_t* const data = frame.extended_data[isPlanar ? channel : 0];
    const int at = isPlanar ? place : place * channels + channel;
    switch (av_get_packed_sample_fmt(AVSampleFormat(frame.format))) {
        case AV_SAMPLE_FMT_U8: return float(data[at] - 128) / 128;
        case AV_SAMPLE_FMT_S16: return float(reinterpret_cast<const int16_t*>(data)[at]) / 32768;
        case AV_SAMPLE_FMT_S32: return float(reinterpret_cast<const int32_t*>(data)[at]) / 2147483648.f;
        case AV_SAMPLE_FMT_FLT: return reinterpret_cast<const float*>(data)[at];
        case AV_SAMPLE_FMT_DBL: return float(reinterpret_cast<const double*>(data)[at]);
        default: return 0;
    }
}

}  // namespace

struct FilmSound::Impl {
    std::unique_ptr<AVFormatContext, Freed<avformat_close_input>> film;
    std::unique_ptr<AVCodecContext, Freed<avcodec_free_context>> codec;
    std::unique_ptr<AVPacket, Freed<av_packet_free>> packet{av_packet_alloc()};
    std::unique_ptr<AVFrame, Freed<av_frame_free>> frame{av_frame_alloc()};
    int stream = -1, channels = 0, rate = 0;
    std::vector<float> ready;  // decoded, but not yet taken
    std::size_t taken = 0;
    bool isOver = false;

    // False: the end of the sound.
    bool Decode() {
        ready.clear(), taken = 0;
        while (true) {
            const int got = avcodec_receive_frame(codec.get(), frame.get());
            if (got == 0) {
                // Some files tell only in the sound itself how many channels there are
                if (channels == 0) channels = std::min(frame->ch_layout.nb_channels, kMostChannels);
                if (frame->ch_layout.nb_channels != channels) continue;  // a damaged piece
                for (int i = 0; i < frame->nb_samples; i++)
                    for (int c = 0; c < channels; c++) ready.push_back(SampleAt(*frame, channels, c, i));
                return true;
            }
            if (got != AVERROR(EAGAIN) || isOver) return false;
            while (!isOver) {
                isOver = av_read_frame(film.get(), packet.get()) < 0;
                const bool isOurs = !isOver && packet->stream_index == stream;
                if (isOver || isOurs) avcodec_send_packet(codec.get(), isOver ? nullptr : packet.get());
                av_packet_unref(packet.get());
                if (isOurs) break;
            }
        }
    }
};

FilmSound::FilmSound(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
FilmSound::FilmSound(FilmSound&&) noexcept = default;
FilmSound& FilmSound::operator=(FilmSound&&) noexcept = default;
FilmSound::~FilmSound() = default;

std::expected<FilmSound, std::string> FilmSound::Open(const Path& path) {
    av_log_set_level(AV_LOG_QUIET);
    auto impl = std::make_unique<Impl>();
    AVFormatContext* film = nullptr;
    AVDictionary* options = nullptr;
    // A playlist names other files, also on the network, and some are read again for ever. So only films and music are opened.
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    av_dict_set(&options, "format_whitelist", "mov,matroska,avi,asf,aac,ogg,mp3,wav,flac,aiff", 0);
    const int opened = avformat_open_input(&film, ("file:" + path.string()).c_str(), nullptr, &options);
    av_dict_free(&options);
    if (opened < 0) return std::unexpected("This is no film or music");
    impl->film.reset(film);
    for (AVStream* const stream : std::span(film->streams, film->nb_streams))  // skips pictures, which can be huge
        if (stream->codecpar->codec_type != AVMEDIA_TYPE_AUDIO) stream->discard = AVDISCARD_ALL;
    const AVCodec* decoder = nullptr;
    if (avformat_find_stream_info(film, nullptr) < 0 ||
        (impl->stream = av_find_best_stream(film, AVMEDIA_TYPE_AUDIO, -1, -1, &decoder, 0)) < 0 || !decoder)
        return std::unexpected("There is no sound in it");
    impl->codec.reset(avcodec_alloc_context3(decoder));
    const AVStream& stream = *film->streams[impl->stream];
    if (avcodec_parameters_to_context(impl->codec.get(), stream.codecpar) < 0 ||
        avcodec_open2(impl->codec.get(), decoder, nullptr) < 0)
        return std::unexpected("Its sound cannot be decoded");
    if (!impl->Decode()) return std::unexpected("Its sound is empty, or has too many channels");
    impl->rate = impl->codec->sample_rate;
    if (impl->rate < kLeastRate || impl->rate > kMostRate) return std::unexpected("Its rate is not supported");
    return FilmSound(std::move(impl));
}

int FilmSound::Channels() const { return impl_->channels; }
int FilmSound::Rate() const { return impl_->rate; }
int64_t FilmSound::Frames() const {
    return int64_t(double(std::max<int64_t>(0, impl_->film->duration)) / AV_TIME_BASE * impl_->rate);
}

int FilmSound::Read(std::span<float> into) {
    const std::size_t channels = std::size_t(impl_->channels), room = into.size() / channels * channels;
    std::size_t written = 0;
    while (written < room) {
        if (impl_->taken == impl_->ready.size() && !impl_->Decode()) break;
        const std::size_t count = std::min(room - written, impl_->ready.size() - impl_->taken);
        std::copy_n(&impl_->ready[impl_->taken], count, &into[written]);
        written += count, impl_->taken += count;
    }
    return int(written / channels);
}

}  // namespace engine
