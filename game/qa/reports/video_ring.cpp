#include "game/qa/reports/video_ring.h"

#include <fmt/format.h>
#include <time.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/app/movie_ring.h"
#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/audio/audio.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/render/frame.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "game/framework/util/random_id.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

// The film may cost 3 % of the time that frames take. A third of that goes where nobody counts it, such as in the driver
constexpr double kShare = 0.02;
constexpr std::size_t kAtOnce = 5;  // pictures that are taken whatever they cost: a short film is better than none
// if the processor draws, large pictures would take so long that there would be few
constexpr Size kLargest{1280, 720}, kLargestOfSoftware{640, 360};
constexpr int kSoundBitRate = 96'000;

void Warn(const std::string& text) { Log::Warning("[Snagwire.SnagwireVideoRing] " + text); }

Size ScreenSize() { return {Graphics::Picture().Width(), Graphics::Picture().Height()}; }

// The size of the film. It fits the packing, in which a pixel holds four bytes.
Size FilmSize(Size screen) {
    const Size most = Graphics::Facts().software ? kLargestOfSoftware : kLargest;
    const double scale = std::min({1.0, double(most.width) / screen.width, double(most.height) / screen.height});
    return {std::max(int(screen.width * scale) / 4 * 4, 16), std::max(int(screen.height * scale) / 2 * 2, 16)};
}

// `largest` is for the largest size. A quarter of the pixels takes half as many bits.
int BitRate(Size size, int largest) {
    return int(largest * std::sqrt(double(size.width) * size.height / (kLargest.width * kLargest.height)));
}

double Worked(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// The time against which the film's cost is measured, in seconds. With a graphics card, only the main thread counts, since
// other processors are idle. Without one, the work of any thread slows frames down.
double Taken() { return Graphics::Facts().software ? Worked(CLOCK_PROCESS_CPUTIME_ID) : Time::Real(); }
// The same for what this thread does for the film. Without a graphics card, it isn't charged for waiting.
double Spent() { return Graphics::Facts().software ? Worked(CLOCK_THREAD_CPUTIME_ID) : Time::Real(); }

// Makes a film of one size. The graphics card turns each picture into the encoder's format, and is asked for it a frame
// later: otherwise a driver without a card would stop the game until this frame is drawn. The result arrives after some more
// frames.
class Film {
public:
    Film(Size screen, const SnagwireVideoRing::Settings& settings, const Path& file)
        : screen(screen),
          size(FilmSize(screen)),
          seconds(settings.seconds),
          ring(std::make_shared<MovieRing>(MovieLook{.width = size.width,
                                                     .height = size.height,
                                                     .rate = settings.rate,
                                                     .bitRate = BitRate(size, settings.bitRate),
                                                     .soundRate = Audio::kRate,
                                                     .soundChannels = Audio::kChannels,
                                                     .soundBitRate = kSoundBitRate},
                                           settings.seconds, file)),
          between_(1.0 / settings.rate),
          target_(&RenderTexture::Create("SnagwireVideoRing",
                                         {.width = size.width / 4, .height = size.height * 3 / 2, .format = Format::Data})),
          material_(&Material::Create(*Assets::Load<Shader>("Shaders/Replay/ReplayEncode"))) {
        material_->Set(Property("_OutputSize"), Vec4{float(size.width), float(size.height)});
        for (Shot& shot : shots_) shot.nv12.resize(std::size_t(size.width) * std::size_t(size.height) * 3 / 2);
    }
    Film(const Film&) = delete;
    ~Film() {
        for (; asked_ > 0; asked_--) Oldest().read.Wait(), first_++;  // the card still writes into their memory
        Destroy(target_.Get());
        Destroy(material_.Get());
    }

    // Called at the end of each frame.
    void Step() {
        const double now = Time::Real(), taken = Taken(), begun = Spent();
        if (SnagwireVideoRing::Pause::count == 0) clock_ += now - before_;
        before_ = now;
        while (asked_ > 0 && Oldest().read.Done()) HandOver();
        if (std::exchange(drawn_, false)) Ask();
        const bool isDue =
            SnagwireVideoRing::Pause::count == 0 && clock_ >= due_ && (taken >= paid_ || first_ + asked_ < kAtOnce);
        if (isDue && asked_ < shots_.size() && !ring->IsBusy() && !Unwatched::HasSkipped()) Draw();
        if (first_ > 0)
            Pay(Spent() - begun + Packed(), taken);  // the first picture is free, since it also builds the shader
    }

    bool IsOld() const { return clock_ - seen_ > seconds; }  // nothing has been drawn for so long

    const Size screen, size;
    const int seconds;
    const std::shared_ptr<MovieRing> ring;
    bool failed = false;  // the ring has logged the reason

private:
    struct Shot {
        Bytes nv12;
        Readback read;
        double seen = 0;
    };

    Shot& Oldest() { return shots_[first_ % shots_.size()]; }

    void Draw() {
        constexpr int kFours = 1;  // the shader's pass that packs four bytes into a pixel
        Graphics::Copy(Graphics::Picture(), target_.Get(), material_.Get(), kFours);
        shots_[(first_ + asked_) % shots_.size()].seen = clock_;
        drawn_ = true;
        seen_ = clock_;
        due_ = std::max(due_ + between_, clock_);
    }

    void Ask() {
        Shot& shot = shots_[(first_ + asked_++) % shots_.size()];
        shot.read = Graphics::ReadLater(*target_, Format::Data, shot.nv12);
    }

    void HandOver() {
        const auto microseconds = [](double time) { return int64_t(time * 1e6); };
        Shot& shot = Oldest();
        if (!shot.read.Failed() && !ring->AppendFrame(shot.nv12, microseconds(shot.seen), microseconds(clock_)))
            failed = !ring->Trouble().empty();
        first_++, asked_--;
    }

    // A picture is packed only some frames after it was drawn, so what one usually costs is paid when it is drawn. Else several
    // would be taken before the first is paid, and none for a long time after.
    void Pay(double cost, double taken) {
        spent_ += cost;
        const std::size_t drawn = first_ + asked_ + std::size_t(drawn_);
        const double owed = std::max(spent_, double(drawn) * (spent_ / double(first_))) - charged_;
        if (owed <= 0) return;
        charged_ += owed;
        paid_ = std::max(paid_, taken) + owed / kShare;
    }

    // What packing has cost since the last call, where that slows frames down. Times three: the driver's threads take twice
    // as long to prepare the pictures.
    double Packed() {
        if (!Graphics::Facts().software) return 0;
        const double all = ring->Spent();
        return (all - std::exchange(packed_, all)) * 3;
    }

    const double between_;  // seconds
    const Ref<RenderTexture> target_;
    const Ref<Material> material_;
    std::array<Shot, 2> shots_;
    std::size_t first_ = 0, asked_ = 0;  // pictures that the card is still working on
    bool drawn_ = false;                 // a picture is drawn, but not asked for yet
    double clock_ = 0, due_ = 0;         // seconds of the film: now, and when the next picture is due
    double seen_ = 0;                    // when the last picture was drawn
    double before_ = Time::Real();       // the real time of the last step
    double spent_ = 0, charged_ = 0;     // what the film has cost so far, and what was paid for it; seconds
    double paid_ = 0, packed_ = 0;  // no picture is due until Taken() reaches `paid_`, so that the film keeps to its share
};

std::unique_ptr<Film> film;

void Begin(const SnagwireVideoRing::Settings& settings, const Path& file, bool withSound) {
    film = std::make_unique<Film>(ScreenSize(), settings, file);
    if (withSound) Audio::SetTap([ring = film->ring](std::span<const float> mix) { ring->AppendAudio(mix); });
    Log::Info(fmt::format("[Snagwire.SnagwireVideoRing] ring started {}s @{}fps {}bps", settings.seconds, settings.rate,
                          settings.bitRate));
}

void End() {
    if (film) Audio::SetTap({});
    film.reset();
}

Bytes Written(const MovieRing& ring, const Path& file) {
    std::filesystem::create_directories(file.parent_path());
    if (!ring.Write(file)) {
        Warn("ring dump returned false (no packets yet or muxer failed)");
        return {};
    }
    std::optional<Bytes> bytes = Files::Read(file);
    std::filesystem::remove(file);
    return std::move(bytes).value_or(Bytes());
}

}  // namespace

SnagwireVideoRing::Settings SnagwireVideoRing::SettingsFor(const SnagwireConfig& config, int megabytes, int processors) {
    constexpr Settings kLow{30, 24, 1'200'000}, kMiddle{60, 30, 2'500'000}, kHigh{90, 30, 3'500'000};
    Settings settings = megabytes >= 6144 && processors >= 6 ? kHigh : megabytes >= 3072 && processors >= 4 ? kMiddle : kLow;
    if (config.videoBufferSeconds != config.kBearableSeconds) settings.seconds = std::max(config.videoBufferSeconds, 1);
    if (config.bugReportVideoFps != config.kBearableFps) settings.rate = std::clamp(config.bugReportVideoFps, 1, 60);
    return settings;
}

Task<> SnagwireVideoRing::Run(Path file) {
    const struct Ends {
        Path file;
        ~Ends() {
            End();
            std::error_code ignored;
            std::filesystem::remove(file, ignored);  // the file is only needed after a crash
        }
    } ends{file};
    const SnagwireConfig& config = *SnagwireConfig::Load();
    const Settings settings = SettingsFor(config, Machine::Facts().memory, Machine::Facts().processors);
    for (;; co_await At(Stage::End)) {
        if (SnagwireMemoryGovernor::IsCritical()) {
            End();
            continue;
        }
        if (film && film->IsOld()) {  // nobody sees this game. A crash must not come with a film of its start
            End();
            std::error_code ignored;
            std::filesystem::remove(file, ignored);
        }
        if (!film && Unwatched::HasSkipped()) continue;
        // While it stands still, somebody may be writing about what is on it.
        if (!film || (film->screen != ScreenSize() && Pause::count == 0)) {
            End();
            Begin(settings, file, config.audioCaptureEnabled);
        }
        film->Step();
        if (!film->failed) continue;
        Warn("No films: " + film->ring->Trouble());
        co_return;
    }
}

Json::Map SnagwireVideoRing::Meta() {
    if (!film || SnagwireMemoryGovernor::IsCritical()) return {};
    return {{"durationMs", film->seconds * 1000},
            {"width", film->size.width},
            {"height", film->size.height},
            {"source", "windows_player_ring"}};  // the service knows the game's own film by this name, on any system
}

Task<Bytes> SnagwireVideoRing::Dump() {
    if (!film || SnagwireMemoryGovernor::IsCritical()) co_return Bytes();
    const Path file = Files::In(Application::Info().cache / "snagwire_ring", "report_" + RandomId() + ".mp4");
    try {
        co_return co_await Workers::Run([ring = film->ring, file] { return Written(*ring, file); });
    } catch (const std::exception& failure) {
        Warn(std::string("ring dump failed: ") + failure.what());
    }
    co_return Bytes();
}

}  // namespace game
