#include "game/replay/viewer/film_panel.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/date_time.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/render/graphics.h"
#include "engine/types/codec.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/film/clip.h"
#include "game/replay/film/mp4_encoder.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

constexpr Size ExportSizes[] = {{1920, 1080}, {1080, 1920}, {1080, 1080}};
constexpr const char* AspectClasses[] = {"aspect-landscape", "aspect-portrait", "aspect-square"};
constexpr const char *GalleryAlbum = "Gravelmaw", *LayersSuffix = "_layers";

constexpr std::pair<const char*, bool ReplayExportLayers::*> kToggles[] = {
    {"export-overlays", &ReplayExportLayers::overlays}, {"export-captions", &ReplayExportLayers::captions},
    {"export-voice", &ReplayExportLayers::voice},       {"export-music", &ReplayExportLayers::music},
    {"export-sfx", &ReplayExportLayers::effects},       {"export-game", &ReplayExportLayers::game},
    {"export-crowd", &ReplayExportLayers::crowd},       {"export-separate", &ReplayExportLayers::separate}};

std::vector<Path> FilesIn(const Path& folder) {
    std::vector<Path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

// The replay's name and time, by which players find a film among others.
std::string TitleOf(const ReplayRecording& replay) {
    constexpr std::size_t kLongest = 160;                    // bytes
    constexpr std::string_view kForbidden = "/\\:*?\"<>|.";  // somewhere
    std::string name = ReplayLibrary::DisplayName(replay);
    std::ranges::replace_if(name, [&](char c) { return uint8_t(c) < ' ' || kForbidden.contains(c); }, ' ');
    if (name.empty() || name.size() > kLongest) name = GalleryAlbum;
    const DateTime made = DateTime::Parse(replay.meta.createdUtc).value_or(DateTime::Now()).Local();
    return name + " " + FormatDate(made, "yyyy-MM-dd HH.mm");
}

Task<Response<>> ZipAsync(Path folder) {
    try {
        co_await Workers::Run([folder] { ZipFiles(folder.string() + ".zip", FilesIn(folder)); });
        co_return Response<>::Successful();
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

}  // namespace

FilmPanel::FilmPanel(Desk& desk, Sheet& sheet, Cancel life)
    : desk_(desk),
      sheet_(sheet),
      life_(std::move(life)),
      panel_(desk.Get("export-panel")),
      gallery_(desk.Get("gallery-btn")) {
    desk.OnClick("export-btn", [this] { OpenExportSetup(); });
    desk.OnClick("export-start-btn", [this] { ExportAsync().Forget(); });
    desk.OnClick("export-clip-btn", [this] { ExportAsync(true).Forget(); });
    desk.OnClick("export-cancel-btn", [this] { TakeBack(); });
    desk.OnClick("post-btn", [this] { ShareVideoAsync().Forget(); });
    desk.OnClick("gallery-btn", [this] { SaveVideoToGallery().Forget(); });
    for (const char* close : {"export-setup-cancel-btn", "export-done-btn"}) desk.OnClick(close, [this] { CloseExport(); });
    for (const auto& [toggle, layer] : kToggles)
        desk.On<doc::Changed<bool>>(desk.Get(toggle),
                                    [layer](doc::Changed<bool>& change) { Desk::Edit().exporting.*layer = change.now; });
    desk.Get("export-btn").Class("hidden", !ReplayMp4Encoder::IsSupported());
    panel_.Class("no-share", !Desktop::CanShareFiles());
}

FilmPanel::~FilmPanel() { DeleteStaleVideos(); }

bool FilmPanel::TakeBack() {
    if (end_) return end_->Request(), true;
    if (panel_.Has("hidden")) return false;
    CloseExport();
    return true;
}

void FilmPanel::Leave() {
    closed_ = {};
    if (end_) end_->Request();
    CloseExport();
}

// Buttons that the panel covers are switched off, since keys would still reach them.
void FilmPanel::ShowPanel(bool shown) {
    panel_.Class("hidden", !shown);
    desk_.Get("chrome").Enable(!shown);
}

// ---- Choosing what goes into a film

void FilmPanel::OpenExportSetup() {
    if (end_ || shown_) return;
    desk_.CancelMarks();
    sheet_.CloseSheet();
    for (const auto& [toggle, layer] : kToggles) desk_.Get<doc::Toggle>(toggle).SetQuietly(Desk::Edit().exporting.*layer);
    panel_.Class("is-ready", false), panel_.Class("is-setup");
    desk_.Get("export-clip-btn").Class("hidden", Desk::Player().Length() <= kClipSeconds);
    ShowPanel(true);
    desk_.Get("export-start-btn").Focus();
}

// ---- Filming

void FilmPanel::PostVideo(std::function<void()> closed) {
    closed_ = std::move(closed);
    ExportAsync().Forget();
}

Task<> FilmPanel::ExportAsync(bool clip) {
    if (end_ || shown_ || !Desk::Watching()) co_return;
    desk_.CancelMarks();
    sheet_.CloseSheet();
    const ReplayEdit edit = clip ? ClipOf(Desk::Player().Recording()) : Desk::Edit();
    const std::string id = Desk::Player().Recording().meta.id;
    const bool layered = edit.exporting.separate && !closed_;
    const std::string key = fmt::format("{} {} {}", id, layered, ToJson(edit));
    if (film_ && film_->key == key && std::filesystem::exists(film_->video)) co_return ShowFilm();

    film_.reset();
    still_.Release();
    DeleteStaleVideos();
    if (!ReplayLibrary::IsSafeId(id)) co_return;
    const Path path = Files::In(Application::Info().cache, fmt::format("replay_{}{}", id, layered ? LayersSuffix : ".mp4"));
    const int aspect = std::min(int(edit.aspect), 2);
    RenderTexture& target = target_.As({.width = ExportSizes[aspect].width,
                                        .height = ExportSizes[aspect].height,
                                        .depthBits = 24,
                                        .samples = Graphics::InUse().samples});
    desk_.Get("export-preview").Inline().BackgroundImage(doc::Picture(&target));
    for (int i = 0; const char* style : AspectClasses) panel_.Class(style, i++ == aspect);
    SetExportProgress(0);
    gallery_.Class("is-saved", false);
    panel_.Class("is-layers", layered);
    for (const char* other : {"is-setup", "is-ready", "is-saved"}) panel_.Class(other, false);
    ShowPanel(true);
    desk_.Get("export-cancel-btn").Focus();

    end_.emplace({life_});
    const Cancel end = end_->Token();
    Response<> done = co_await ReplaySession::ExportAsync(
        edit, target, path, layered,
        [this, life = life_](float now) {
            if (life.Requested()) return;
            SetExportProgress(now);
            KeepStill();
        },
        end);
    if (life_.Requested()) co_return;
    if (done.Success() && layered) done = co_await ZipAsync(path);
    if (life_.Requested()) co_return;
    end_.reset();
    if (end.Requested()) co_return CloseExport();
    if (!done.Success()) {
        CloseExport();
        DialogUtil::ShowReportableError({"replay_export_failed", "Couldn't create the replay video."}, done,
                                        layered ? "Replay layered export" : "Replay MP4 export");
        co_return;
    }
    film_ = {key, layered ? path / "gameplay.mp4" : path, layered ? path : Path(), CreditsOf(edit),
             TitleOf(Desk::Player().Recording())};
    ShowFilm();
    ReplayLibrary::MarkExported(id);
    SaveVideoToGallery().Forget();
}

void FilmPanel::SetExportProgress(float progress) {
    desk_.Get<doc::ProgressBar>("export-progress").SetQuietly(progress * 100);
    if (const int percent = int(Clamp01(progress) * 100); std::exchange(shownPercent_, percent) != percent)
        desk_.Get<doc::Label>("export-percent").Set(fmt::format("{}%", percent));
}

void FilmPanel::KeepStill() {
    const ReplayPlayer& player = Desk::Player();
    if (still_.Get() || player.InTeaser() || player.Timeline() < (player.StartTime() + player.EndTime()) / 2) return;
    Graphics::Copy(*target_.Get(), &still_.As({target_.Get()->Width(), target_.Get()->Height()}));
}

void FilmPanel::ShowFilm() {
    shown_ = true;
    desk_.Get("export-preview").Inline().BackgroundImage(doc::Picture(still_.Get()));
    panel_.Class("is-layers", !film_->layers.empty());
    panel_.Class("is-saved", gallery_.Has("is-saved"));
    panel_.Class("is-setup", false), panel_.Class("is-ready");
    ShowPanel(true);
    desk_.Get<doc::Label>("export-credits").Set(film_->credits);
    desk_.Get("export-done-btn").Focus();
}

void FilmPanel::CloseExport() {
    shown_ = false;
    shownPercent_ = -1;
    ShowPanel(false);
    for (const char* face : {"is-setup", "is-layers", "is-ready", "is-saved"}) panel_.Class(face, false);
    if (!film_ && !end_)
        desk_.Get("export-preview").Inline().BackgroundImage(doc::Unset), target_.Release(), still_.Release();
    if (const auto closed = std::exchange(closed_, {})) closed();
}

// ---- Saving and sharing a film

Task<> FilmPanel::ShareVideoAsync() {
    if (!shown_) co_return;
    if (!co_await (film_->layers.empty() ? Desktop::ShareFile(film_->video, film_->title + ".mp4")
                                         : Desktop::ShareFile(film_->Archive(), film_->title + ".zip")))
        DialogUtil::ShowReportableError({"replay_post_failed", "Couldn't open the share menu."}, std::exception_ptr(),
                                        "The share sheet did not open for a replay video");
}

Task<> FilmPanel::SaveVideoToGallery() {
    if (!shown_ || gallery_.Has("is-saved")) co_return;
    gallery_.Class("is-saved"), panel_.Class("is-saved");  // marked at once, or a second click would save the film twice
    const Film film = *film_;
    std::vector<Path> files{film.video};
    if (!film.layers.empty())
        for (const Path& file : FilesIn(film.layers))  // sounds and texts too, since the cache is emptied soon
            if (file != film.video) files.push_back(file);
    Path first;
    for (const Path& file : files) {
        const std::string name = film.title + (film.layers.empty() ? ".mp4" : " " + file.filename().string());
        const auto saved = co_await Desktop::SaveToAlbum(file, GalleryAlbum, name, film.video);
        if (life_.Requested()) co_return;
        if (saved && first.empty()) first = *saved;
        if (saved) continue;
        gallery_.Class("is-saved", false), panel_.Class("is-saved", false);
        DialogUtil::ShowReportableError(
            {"replay_export_gallery_failed", "Couldn't save the video. Allow photo access in Settings and try again."},
            std::make_exception_ptr(Error(saved.error())), "The gallery did not take a replay video");
        co_return;
    }
    Desktop::OpenFile(first);
}

// Deletes old films, which stay in the cache only until the next one is made, and what a crash has left.
void FilmPanel::DeleteStaleVideos() {
    std::error_code error;
    std::vector<Path> stale;
    for (const auto& entry : std::filesystem::directory_iterator(Application::Info().cache, error)) {
        const std::string name = entry.path().filename();
        // a finished film, or one that was still being written or packed
        const bool isFilm = name.contains(".mp4") || name.contains(LayersSuffix);
        if (name.starts_with("replay_") && isFilm) stale.push_back(entry.path());
    }
    for (const Path& path : stale)
        if (std::filesystem::remove_all(path, error); error)
            Log::Warning("[Replay] Couldn't delete old video " + path.string() + ": " + error.message());
}

}  // namespace game::ReplayEditing
