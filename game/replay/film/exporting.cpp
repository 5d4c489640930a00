#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/audio/audio.h"
#include "engine/audio/sound_file.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "game/framework/util/profanity_filter.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/film/mix.h"
#include "game/replay/film/mp4_encoder.h"
#include "game/replay/film/subtitles.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/music_player.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/session/replay_session.h"

using namespace engine;
using namespace game::ReplayFilm;

namespace game {
namespace {

constexpr int ExportFps = 30, ExportVideoBitrate = 10'000'000, ExportAudioBitrate = 256'000;
constexpr const char *LayerVideoFile = "gameplay.mp4", *LayerCaptionsFile = "captions.srt",
                     *LayerChaptersFile = "chapters.txt", *KeyedOverlayFile = "overlay_greenscreen.mp4";
constexpr Colour OverlayKey{0, 1, 0, 1};

using Progress = std::function<void(float)>;
using FrameCall = std::function<Response<>(std::span<const float> sound)>;

Response<> PlaybackStopped() { return InvalidOperation("Replay playback stopped during export."); }

ReplayMp4Encoder::Settings VideoSettings(Path path, const RenderTexture& target, int channels) {
    return {.path = std::move(path),
            .width = target.Width(),
            .height = target.Height(),
            .fps = ExportFps,
            .videoBitrate = ExportVideoBitrate,
            .audioSampleRate = Audio::kRate,
            .audioChannels = channels,
            .audioBitrate = ExportAudioBitrate};
}

// Lets the camera draw into the film's picture as long as this exists. Afterwards everything is as it was, but after a whole
// film the replay stays at its end.
class Shoot {
public:
    Shoot(ReplayPlayer& player, ReplayCamera& director, RenderTexture& target, std::function<void()> restoreEdit)
        : restoreEdit_(std::move(restoreEdit)),
          player_(&player),
          camera_(director.Camera()),
          compositor_(director.Compositor()),
          speed_(player.speed),
          time_(player.Timeline()),
          playing_(player.playing),
          cameraOn_(camera_->Enabled()) {
        camera_->SetTarget(&target);
        player.speed = 1;
    }
    Shoot(const Shoot&) = delete;
    ~Shoot() {
        if (camera_) camera_->SetEnabled(cameraOn_), camera_->SetTarget(nullptr);
        if (compositor_) compositor_->compositeOverlay = true;
        restoreEdit_();
        if (!player_) return;
        player_->speed = speed_;
        if (!finished) player_->SetTime(time_), player_->playing = playing_;
    }

    ReplayPlayer* Player() const { return ReplaySession::Playback() == player_.Get() ? player_.Get() : nullptr; }
    Camera* GetCamera() const { return camera_.Get(); }
    ReplayCompositor* Compositor() const { return compositor_.Get(); }

    bool finished = false;

private:
    const std::function<void()> restoreEdit_;
    const Ref<ReplayPlayer> player_;
    const Ref<Camera> camera_;
    const Ref<ReplayCompositor> compositor_;
    const float speed_, time_;
    const bool playing_, cameraOn_;
};

// Makes each frame of the game as long as a frame of the film, however long it takes to draw.
struct CaptureRate {
    CaptureRate() { Time::SetCaptureRate(ExportFps); }
    CaptureRate(const CaptureRate&) = delete;
    ~CaptureRate() { Time::SetCaptureRate(0); }
};

bool IsReady(const Shoot& shoot) {
    const auto* music = shoot.Player()->GetObject().Get<ReplayMusicPlayer>();
    const ReplayOverlayLayer* graphics = shoot.Compositor() ? shoot.Compositor()->OverlayLayer() : nullptr;
    return music && music->IsReady() && (!graphics || graphics->IsReady());
}

bool IsOver(const ReplayPlayer& player) {
    return !player.InTeaser() && !player.Repeat() && player.CurrentTime() >= player.EndTime();
}

// Lets the sound of the last moments die away.
class FadeOut {
public:
    void operator()(std::span<float> sound, float left) {  // seconds of the film after this sound
        const float last = volume_, change = Clamp01(left / kLasts) - last;
        volume_ = last + change;
        for (std::size_t i = 0; i < sound.size(); i++) sound[i] *= last + change * float(i) / float(sound.size());
    }

private:
    static constexpr float kLasts = 0.4f;
    float volume_ = 1;
};

// Plays the edit once from its start to its end.
Task<Response<>> PlayPassAsync(std::shared_ptr<Shoot> shoot, ReplayEdit edit, FrameCall frame, Progress progress,
                               Cancel end) {
    Response<> stopped = PlaybackStopped();
    const auto goesOn = [&] { return !Response<>::CheckCancelled(end, stopped) && shoot->Player(); };
    if (!shoot->Player()) co_return stopped;
    ReplayPlayer& player = *shoot->Player();
    player.Edit() = std::move(edit);
    player.SetTime(player.StartTime());
    player.playing = false;
    // Sounds and graphics of this edit are only asked for late in the frame, and game time stops a frame after that.
    for (int frames = 0; frames < 3 || !IsReady(*shoot); frames++) {
        co_await NextFrame();
        if (!goesOn()) co_return stopped;
    }

    const float teaser = TeaserSpan(player.Edit().teaser),
                span = std::max(teaser + player.Length(), float(Time::FixedStep()));
    player.playing = true;
    const CaptureRate rate;
    Audio::Capture sound(ExportFps);
    std::vector<float> samples(std::size_t(sound.Frames() * Audio::kChannels));
    FadeOut fade;
    // game time starts again a little later
    for (int frames = 0; frames < 3 && Time::Delta() == 0; frames++) co_await NextFrame();
    for (;;) {
        co_await At(Stage::End);
        if (!goesOn()) co_return stopped;
        const float done = player.InTeaser()
                               ? (player.CurrentTime() - player.Edit().teaser.start) / player.Edit().teaser.speed
                               : teaser + player.Since(player.StartTime());
        sound.Take(samples);
        fade(samples, player.playing ? span - done : 0);
        if (const Response<> added = frame(samples); !added.Success()) co_return added;
        if (progress) progress(Clamp01(done / span));
        if (!player.playing) co_return IsOver(player) ? Response<>::Successful() : PlaybackStopped();
        co_await NextFrame();
    }
}

Task<Response<>> WriteStemAsync(std::shared_ptr<Shoot> shoot, ReplayEdit edit, Path path, Progress progress, Cancel end) {
    auto file = SoundWriter::Create(path, SoundFormat::Wav, Audio::kRate, Audio::kChannels);
    if (!file) co_return Error(file.error());
    const auto write = [&file](std::span<const float> sound) {
        const auto written = file->Write(sound);
        return written ? Response<>::Successful() : Response<>(Error(written.error()));
    };
    const Response<> played = co_await PlayPassAsync(shoot, std::move(edit), write, std::move(progress), std::move(end));
    if (!played.Success()) co_return played;
    const auto whole = file->Finish();
    co_return whole ? Response<>::Successful() : Response<>(Error(whole.error()));
}

// Prepares a folder for the film's layers, with the texts that go beside them.
Response<> PrepareLayers(const ReplayPlayer& player, const Path& folder) try {
    const bool guest = !ReplayLibrary::Contains(player.Recording().meta.id);
    const std::string captions = CaptionsSrt(player.Edit(), player.StartTime(), player.EndTime(),
                                             guest ? LocalProfanityFilter::CleanProfanities : TextFilter());
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    if (!captions.empty()) Files::Replace(folder / LayerCaptionsFile, AsBytes(captions));
    if (const std::string chapters = Chapters(player); !chapters.empty())
        Files::Replace(folder / LayerChaptersFile, AsBytes(chapters));
    return Response<>::Successful();
} catch (const std::exception&) {
    return std::current_exception();
}

Task<Response<>> FilmAsync(std::shared_ptr<Shoot> shoot, RenderTexture& target, Path path, bool layered, Progress progress,
                           Cancel end) {
    const ReplayEdit original = shoot->Player()->Edit();
    const ReplayExportLayers& layers = original.exporting;
    std::vector<StemFile> stems;
    if (layered) {
        for (const StemFile& one : StemFiles)
            if ((MixOf(layers) & int(one.stem)) && Carries(original, one.stem)) stems.push_back(one);
        if (const Response<> made = PrepareLayers(*shoot->Player(), path); !made.Success()) co_return made;
    }
    const auto film =
        ReplayMp4Encoder::Begin(VideoSettings(layered ? path / LayerVideoFile : path, target, Audio::kChannels));
    if (!film.Success()) co_return film;

    // Graphics are drawn into the picture, unless they get a film of their own.
    ReplayMp4Encoder::Made overlay;
    OwnedTexture blank("ReplayExportBlank");
    if (layered && (layers.overlays || layers.captions)) {
        auto settings = VideoSettings(path / KeyedOverlayFile, target, 0);
        settings.background = OverlayKey;
        const auto made = ReplayMp4Encoder::Begin(settings);
        if (!made.Success()) co_return made;
        overlay = made.Value();
        const DrawInto clearing(&blank.As({target.Width(), target.Height()}));
        Graphics::Clear(Colour{0, 0, 0, 0}, false);
    }
    if (shoot->Compositor()) shoot->Compositor()->compositeOverlay = !overlay;

    const float passes = float(stems.size()) + 1;
    const auto part = [&](int before) {
        return [progress, before, passes](float done) { progress ? progress((float(before) + done) / passes) : void(); };
    };
    const FrameCall append = [&](std::span<const float> sound) {
        Response<> done = film.Value()->AppendFrame(&target);
        if (done.Success() && overlay) {
            const Texture* graphics =
                shoot->Compositor() && !shoot->Player()->InTeaser() ? shoot->Compositor()->overlay.Get() : nullptr;
            done = overlay->AppendFrame(graphics ? graphics : blank.Get());
        }
        return done.Success() ? film.Value()->AppendAudio(sound) : done;
    };
    Response<> done = co_await PlayPassAsync(shoot, Mixed(original, MixOf(layers), false), append, part(0), end);
    if (done.Success()) done = film.Value()->Finish();
    if (done.Success() && overlay) done = overlay->Finish();

    for (int i = 0; done.Success() && i < int(stems.size()); i++) {
        if (shoot->GetCamera()) shoot->GetCamera()->SetEnabled(stems[i].stem == Stem::Game);
        done = co_await WriteStemAsync(shoot, Mixed(original, int(stems[i].stem), true), path / stems[i].file, part(i + 1),
                                       end);
    }
    shoot->finished = done.Success();
    co_return done;
}

}  // namespace

Task<Response<>> ReplaySession::ExportAsync(ReplayEdit edit, RenderTexture& target, Path path, bool layered,
                                            Progress progress, Cancel end) {
    if (!Playback() || !Camera() || !Camera()->Camera()) co_return InvalidOperation("No replay is playing.");
    instance_->exportOriginal_ = std::exchange(Playback()->Edit(), std::move(edit));
    const auto restore = [session = instance_, recording = Playback()->SharedRecording()] {
        if (session) session->RestoreExportEdit(*recording);
    };
    const auto shoot = std::make_shared<Shoot>(*Playback(), *Camera(), target, restore);
    try {
        co_return co_await FilmAsync(shoot, target, std::move(path), layered, std::move(progress), std::move(end));
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

void ReplaySession::RestoreExportEdit(ReplayRecording& recording) {
    if (exportOriginal_) recording.meta.edit = *std::exchange(exportOriginal_, {});
}

}  // namespace game
