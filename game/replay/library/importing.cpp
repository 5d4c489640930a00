#include "game/replay/library/importing.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <cmath>

#include "engine/app/film_sound.h"
#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/audio/sound_file.h"
#include "engine/core/threads.h"
#include "engine/render/image.h"
#include "game/replay/library/frame_sheet.h"
#include "game/replay/music/beat_analyser.h"

using namespace engine;

namespace game::ImportedMedia {
namespace {

constexpr int kLargestSide = 1024, kLongest = 600, kAnalysisRate = 22'050, kBlock = 4096;
constexpr int64_t kLargestPicture = 256 << 20;  // bytes. Sound is read piece by piece, and only its length counts

int imports = 0;
struct Import {
    Import() { imports++; }
    Import(const Import&) = delete;
    ~Import() { imports--; }
};

std::string IdOf(const Path& file) { return Sha256OfFile(file).substr(0, 32); }

MediaInfo StorePicture(const Path& source, const std::string& id) {
    if (std::filesystem::file_size(source) > uintmax_t(kLargestPicture))
        throw Error(source.filename().string() + " is too large.");
    const Bytes file = Files::Read(source).value();
    if (const auto frames = ReadGif(file); frames.size() > 1) {
        Files::Replace(Files::In(MediaFolder(), id + ".gif"), file);
        return {.name = source.filename(), .file = id + ".gif"};
    } else {
        const auto image = frames.empty() ? ReadImage(file) : frames[0].image;
        if (!image) throw Error(source.filename().string() + " is not a supported image.");
        Files::Replace(Files::In(MediaFolder(), id + ".png"), WritePng(FrameSheet::Downscaled(*image, kLargestSide)));
        return {.name = source.filename(), .file = id + ".png"};
    }
}

// Turns sound into one channel at the rate that the analyser needs. Each sample is the average of those that fall into it.
class AnalysisSignal {
public:
    AnalysisSignal(int rate, int channels) : ratio_(double(rate) / kAnalysisRate), channels_(channels) {}

    void Add(std::span<const float> frames) {
        for (std::size_t i = 0; i < frames.size(); i += std::size_t(channels_)) {
            if (const auto slot = std::size_t(double(done_++) / ratio_); slot != samples.size()) Close();
            for (const float sample : frames.subspan(i, std::size_t(channels_))) sum_ += sample;
            count_ += channels_;
        }
    }
    void Close() {
        if (count_ > 0) samples.push_back(float(sum_ / count_));
        sum_ = 0, count_ = 0;
    }

    std::vector<float> samples;

private:
    const double ratio_;
    const int channels_;
    int64_t done_ = 0;
    double sum_ = 0;
    int count_ = 0;
};

// Converts sound to another rate. Between two samples, it goes along a straight line.
class Resampler {
public:
    Resampler(int from, int to, int channels) : step_(double(from) / to), last_(std::size_t(channels)) {}

    void Add(std::span<const float> frames, std::vector<float>& resampled) {
        const std::size_t channels = last_.size();
        const auto count = int64_t(frames.size() / channels);
        const auto at = [&](int64_t frame, std::size_t channel) {
            return frame < done_ ? last_[channel] : frames[std::size_t(frame - done_) * channels + channel];
        };
        for (; step_ * double(made_) + 1 < double(done_ + count); made_++) {
            const double place = step_ * double(made_);
            const auto before = int64_t(place);
            for (std::size_t channel = 0; channel < channels; channel++)
                resampled.push_back(std::lerp(at(before, channel), at(before + 1, channel), float(place - double(before))));
        }
        done_ += count;
        std::ranges::copy(frames.last(channels), last_.begin());
    }

private:
    const double step_;
    std::vector<float> last_;  // the last frame of the block before
    int64_t done_ = 0, made_ = 0;
};

template <class T> T Got(std::expected<T, std::string> result) {
    if (!result) throw Error(result.error());
    if constexpr (!std::is_void_v<T>) return std::move(*result);
}

template <class Reader> MediaInfo StoreFrom(Reader reader, const Path& source, const std::string& id,
                                            std::atomic<float>& progress, const Cancel& end) {
    const int channels = reader.Channels(), kept = std::min(channels, 2), rate = reader.Rate();
    const int keptRate = rate == 48'000 ? rate : 44'100;
    const Path song = Files::In(MediaFolder(), id + ".ogg"), unfinished = song.string() + ".part";
    std::filesystem::create_directories(MediaFolder());
    SoundWriter writer = Got(SoundWriter::Create(unfinished, SoundFormat::Vorbis, keptRate, kept));
    AnalysisSignal signal(rate, channels);
    Resampler resampler(rate, keptRate, kept);
    std::vector<float> block(std::size_t(kBlock) * std::size_t(channels)), stereo, resampled;
    int64_t frames = 0;
    while (const int read = reader.Read(block)) {
        if (end.Requested()) throw Cancelled();
        if ((frames += read) > int64_t(kLongest) * rate)
            throw Error(fmt::format("{} is longer than {} minutes.", source.filename().string(), kLongest / 60));
        const std::span<const float> heard = std::span(block).first(std::size_t(read) * std::size_t(channels));
        signal.Add(heard);
        stereo.clear();
        for (std::size_t i = 0; i < heard.size(); i++)
            if (int(i % std::size_t(channels)) < kept) stereo.push_back(heard[i]);
        resampled.clear();
        if (rate != keptRate) resampler.Add(stereo, resampled);
        Got(writer.Write(rate == keptRate ? stereo : resampled));
        progress = float(frames) / float(std::max<int64_t>(reader.Frames(), frames));
    }
    signal.Close();
    if (frames == 0) throw Error(source.filename().string() + " could not be decoded.");
    Got(writer.Finish());
    const float duration = float(frames) / float(rate);
    MediaInfo info{.name = source.filename(),
                   .file = song.filename(),
                   .duration = duration,
                   .analysis = ReplayBeatAnalyser::Analyse(signal.samples, duration)};
    info.analysis.address = id, info.analysis.title = source.stem();
    Files::Finish(unfinished, song);
    return info;
}

MediaInfo StoreMusic(const Path& source, const std::string& id, std::atomic<float>& progress, const Cancel& end) {
    if (auto reader = SoundReader::Open(source)) return StoreFrom(std::move(*reader), source, id, progress, end);
    return StoreFrom(Got(FilmSound::Open(source)), source, id, progress, end);
}

// Whether the file was imported before is known before anything is decoded.
Task<Response<std::string>> ImportAsync(Path source, std::function<MediaInfo(const std::string& id)> store) {
    const Import underWay;
    try {
        const std::string id = co_await Workers::Run([source] { return IdOf(source); });
        if (MediaPath(id)) co_return id;
        const MediaInfo info = co_await Workers::Run([store, id] { return store(id); });
        SaveInfo(id, info);
        co_return id;
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

}  // namespace

int ImportsUnderWay() { return imports; }

Task<Response<Ref<Texture>>> LoadThumb(std::string id) {
    constexpr int kThumbSide = 200;
    const auto path = MediaPath(id);
    if (!path) co_return Error("This picture is gone: " + id);
    const auto image = co_await Workers::Run([file = *path]() -> std::optional<Image> {
        const Bytes bytes = Files::Read(file).value_or(Bytes());
        const auto frames = file.extension() == ".gif" ? ReadGif(bytes) : std::vector<GifFrame>();
        const auto whole = frames.empty() ? ReadImage(bytes) : frames[0].image;
        return whole ? std::optional(FrameSheet::Downscaled(*whole, kThumbSide)) : std::nullopt;
    });
    if (!image) co_return Error("This is no picture: " + path->string());
    co_return Ref<Texture>(&Texture::Create("ReplayMediaThumb", std::span(&*image, 1)));
}

Task<Response<std::string>> ImportImageAsync(Path source) {
    return ImportAsync(source, [source](const std::string& id) { return StorePicture(source, id); });
}

Task<Response<std::string>> ImportAudioAsync(Path source, std::function<void(float)> progress, Cancel end) {
    const auto done = std::make_shared<std::atomic<float>>(0);
    const Task<Response<std::string>> import =
        ImportAsync(source, [source, done, end](const std::string& id) { return StoreMusic(source, id, *done, end); });
    while (!import.Done()) {
        if (progress) progress(*done);
        co_await NextFrame();
    }
    co_return co_await import;
}

}  // namespace game::ImportedMedia
