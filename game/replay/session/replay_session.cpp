#include "game/replay/session/replay_session.h"

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/championships.h"
#include "game/data/store/trucks.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/editor/names.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/account.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/recorder/replay_recorder.h"
#include "game/replay/session/hidden_game_ui.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/services/game_config.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

constexpr int ThumbnailWidth = 480, ThumbnailHeight = 270, ThumbnailQuality = 80;
constexpr const char* FeatureKey = "replays";

std::string AuthorOf(const PublishedLevel& level) {
    if (const auto owner = level.Owner(); owner && !owner->Name().empty()) return owner->Name();
    return level.ActiveRevision ? level.ActiveRevision->GetAuthorName() : "";
}

ReplayMeta Meta(std::string gameMode, const PublishedLevel* community, const LevelAsset* builtin) {
    ReplayMeta meta;
    meta.Id = NewReplayId();
    meta.CreatedUtc = DateTime::Now().Text();
    meta.AppVersion = Application::Info().version;
    meta.GameMode = std::move(gameMode);
    if (const auto user = ParseAccountAPI::User()) meta.PlayerName = user->Name();
    if (community) {
        meta.LevelKind = "community", meta.LevelName = community->Name();
        meta.LevelKey = meta.PublishedLevelId = LocalLevels::IdOf(*community);
        if (community->ActiveRevision) meta.RevisionId = community->ActiveRevision->Id();
        meta.LevelVersion = (*community)["Version"].Int();
        meta.LevelAuthor = AuthorOf(*community);
    } else if (builtin) {
        meta.LevelKind = "builtin", meta.LevelKey = builtin->prefab, meta.LevelName = builtin->levelName;
    }
    return meta;
}

Bytes CaptureThumbnail() {
    Camera* const camera = Generator::Cameras::CurrentRenderCamera();
    if (!camera) return {};
    const Temporary target({.width = ThumbnailWidth, .height = ThumbnailHeight, .depthBits = 24});
    RenderTexture* const before = camera->Target();
    camera->SetTarget(&*target);
    camera->Draw();
    camera->SetTarget(before);
    const DrawInto reading(&*target);
    return WriteJpeg(Graphics::Read({0, 0, ThumbnailWidth, ThumbnailHeight}), ThumbnailQuality);
}

std::string TruckName(int oid) {
    const TruckAsset* const truck = Database::Truck(oid);
    return truck ? truck->displayName : "";
}

}  // namespace

// ---- Its life

ReplaySession::ReplaySession() = default;
ReplaySession::~ReplaySession() = default;

ReplaySession& ReplaySession::Instance() {
    if (_instance) return *_instance;
    SceneObject& object = SceneObject::Create("ReplaySession");
    object.KeepAcrossLoads();
    return *(_instance = &object.Add<ReplaySession>());
}

void ReplaySession::OnAwake() { GameModeMachine::OnLoading.Add(this, &ReplaySession::OnModeChanging); }

void ReplaySession::OnPhysics() {
    if (!_player) _recorder.reset();
    if (_recorder) _recorder->Sample();
}

void ReplaySession::OnDestroy() {
    _recorder.reset();
    _hiddenUi.reset();
}

// On, unless the backend says no: the game must be whole without one.
bool ReplaySession::Enabled() { return GameConfig::IsFeatureEnabled(FeatureKey, true); }

void ReplaySession::Discard() {
    if (!_instance) return;
    ReplaySession& session = *_instance;
    session.StopPlayback();
    session._recorder.reset();
    session._last.reset();
    session._lastThumbnail.clear();
    session._lastRoots.clear();
    session._offered = false;
    ReplayViewer::Dismiss();
}

// ---- Recording

void ReplaySession::BeginRun(std::string gameMode, bool timed, const LevelPtr& level) {
    CarController* const player = Generator::Trucks::PlayerTruck.Get();
    ReplayGhost::BeginRun(gameMode, level.get(), player);
    if (!Enabled() || !player || (!level && RuntimeSceneEditor::IsRunning())) return;
    ReplaySession& session = Instance();
    Discard();
    std::vector<CarController*> trucks;
    for (const Ref<CarController>& truck : Generator::Trucks::Spawned()) trucks.push_back(truck.Get());
    session._player = player;
    session._recorder =
        std::make_unique<ReplayRecorder>(trucks, player, Meta(std::move(gameMode), level.get(), LevelAsset::Current), timed);
    if (const Ref<UITimerCountDown> timer = UITimerCountDown::Instance(); timer && !timer->Stopped())
        SetClock([timer] { return timer ? HudSeconds(*timer) : NAN; }, true);
}

float ReplaySession::HudSeconds(const UITimerCountDown& timer) {
    const bool runs = !timer.Stopped() && !timer.Paused();
    return std::max(0.f, runs ? float(timer.StartedTime - Time::Now() + timer.TargetTime()) : timer.CurrentTimeFloat());
}

ReplayRecorder* ReplaySession::Recorder() { return _instance ? _instance->_recorder.get() : nullptr; }
bool ReplaySession::IsRecording() { return Recorder(); }

void ReplaySession::SetClock(std::function<float()> seconds, bool countdown) {
    if (Recorder()) Recorder()->SetClock(std::move(seconds), countdown);
}

void ReplaySession::SetScore(std::function<int(CarController&)> score) {
    if (Recorder()) Recorder()->SetScore(std::move(score));
}

void ReplaySession::SetPosition(std::function<int(CarController&)> position) {
    if (Recorder()) Recorder()->SetPosition(std::move(position));
}

void ReplaySession::SetFinishTime(const CarController& truck, float seconds) {
    if (Recorder()) Recorder()->SetFinishTime(truck, seconds);
}

void ReplaySession::RetargetTruck(const CarController& truck, CarController* copy) {
    if (Recorder()) Recorder()->RetargetTruck(truck, copy);
}

void ReplaySession::SetStandings(std::string seriesName, std::vector<ReplayStanding> standings) {
    if (!Recorder()) return;
    ReplayMeta& meta = Recorder()->Recording->Meta;
    if (!seriesName.empty()) meta.SeriesName = std::move(seriesName);
    meta.Standings = std::move(standings);
}

void ReplaySession::SetRound(std::string eventId, int round, std::string roundName) {
    if (!Recorder()) return;
    ReplayMeta& meta = Recorder()->Recording->Meta;
    meta.EventId = std::move(eventId), meta.Round = round, meta.RoundName = std::move(roundName);
}

std::string ReplaySession::RoundName(int round) {
    if (round == 0) return Language::GetTranslation({"replay_round_qualifying", "QUALIFYING"});
    if (round == 1 || round == 2) return Language::GetTranslation({"SEMI FINAL", "SEMI FINAL"});
    return round == 3 ? Language::GetTranslation({"FINAL", "FINAL"}) : "";
}

// ---- Results, which may come late

ReplaySession::Shared ReplaySession::Changeable() { return Recorder() ? Recorder()->Recording : LastRecording(); }

void ReplaySession::Restore(const Shared& changed) {
    if (changed == LastRecording() && ReplayLibrary::Contains(StoredId(*changed))) Keep(changed, {});
}

void ReplaySession::SetResult(int placement, int racers, float finishTime, bool dnf) {
    const Shared recording = Changeable();
    if (!recording) return;
    ReplayMeta& meta = recording->Meta;
    meta.Placement = placement, meta.Racers = racers, meta.FinishTime = finishTime, meta.Dnf = dnf;
    if (const int player = recording->PlayerTruck(); player >= 0 && finishTime > 0 && !dnf)
        recording->Trucks[player].FinishTime = finishTime;
    Restore(recording);
}

void ReplaySession::SetChampionship(const GameEntities::ChampionshipResults* results) {
    const Shared recording = Changeable();
    if (!recording || !results) return;
    ReplayMeta& meta = recording->Meta;
    if (const auto* championship = Database::Championship(results->championship))
        meta.SeriesName = championship->championshipName;
    const auto entrants = Database::FindChampionshipEntrants(results->OID);
    if (entrants.empty()) return;
    meta.Standings.clear();
    for (const auto& entrant : entrants) {
        const std::string truck = TruckName(entrant.truck);
        meta.Standings.push_back({entrant.isPlayer && !meta.PlayerName.empty() ? meta.PlayerName : truck, truck,
                                  entrant.points, entrant.isPlayer});
    }
    Restore(recording);
}

// ---- The end of a run

bool ReplaySession::FinishRun() {
    ReplayGhost::Finish();
    if (!_instance || _instance->_offered) return false;
    ReplaySession& session = *_instance;
    if (const std::unique_ptr<ReplayRecorder> recorder = std::move(session._recorder)) {
        session._last = recorder->Finish();
        session._lastRoots = std::move(recorder->RootsAtStart);
        session._lastThumbnail = CaptureThumbnail();
    }
    if (!CanWatch()) return false;
    Keep(session._last, session._lastThumbnail);
    return session._offered = true;
}

void ReplaySession::EndRun() {
    if (FinishRun()) ReplayViewer::Offer();
}

ReplaySession::Shared ReplaySession::LastRecording() { return _instance ? _instance->_last : nullptr; }
Span ReplaySession::LastThumbnail() { return _instance ? Span(_instance->_lastThumbnail) : Span(); }

std::string ReplaySession::StoredId(const ReplayRecording& recording) {
    return ReplayLibrary::IsEventRound(recording) ? recording.Meta.EventId : recording.Meta.Id;
}

void ReplaySession::Keep(const Shared& recording, Span thumbnail) {
    const auto stored = ReplayLibrary::Store(recording, thumbnail);
    if (!stored.Success())
        Log::Warning("[Replay] Couldn't store replay " + recording->Meta.Id + ": " + MessageOf(stored.Exception()));
    Snagwire::Goal("Replay: a finished run is kept in My Replays", "A run's replay is stored when it ends", "Finish a run")
        .Category("Replay")
        .IsTrue(stored.Success(), "the finished run's replay could not be stored on the device");
}

Task<bool> ReplaySession::SetSavedAsync(Shared recording, bool save) {
    if (save && !co_await ParseAccountAPI::ValidateUserSessionAsync(UserValidationOptions(7))) co_return false;
    const auto stored = ReplayLibrary::Store(recording, recording == LastRecording() ? LastThumbnail() : Span(), save);
    if (!stored.Success())
        DialogUtil::ShowReportableError({"replay_save_failed", "Couldn't save the replay."}, stored.Typeless(),
                                        "ReplayLibrary.Store");
    co_return stored.Success();
}

void ReplaySession::Describe(Type<ReplaySession>& t) { t.Name("ReplaySession").Base<Behaviour>(); }

}  // namespace game
