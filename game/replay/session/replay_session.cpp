#include "game/replay/session/replay_session.h"

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/profiler_scope.h"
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
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/collections/stable_sort.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/account.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/library/cloud.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/library/waiting.h"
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
    return level.activeRevision ? level.activeRevision->GetAuthorName() : "";
}

std::string TruckName(int oid) {
    const TruckAsset* const truck = Database::Truck(oid);
    return truck ? truck->displayName : "";
}

void TellLeague(ReplayMeta& meta, const LevelGroup& league) {
    const auto logo = league.Logo();
    meta.seriesName = league.DisplayName();
    meta.leagueLogoUrl = !league.logoUrl.empty() ? league.logoUrl : logo ? logo->url : "";
    const auto* const standings = LevelGroupLeaderboards::CachedStandings(league.Id());
    if (!standings) return;
    for (const auto& entry : standings->leaderboard)
        meta.standings.push_back(
            {entry.displayName, TruckName(entry.truckOID), entry.points, ParseAccountAPI::MatchUserID(entry.userId)});
}

std::vector<ReplayStanding> StandingsOf(const ReplayRecording& match) {
    std::vector<ReplayStanding> standings;
    for (int i = 0; const ReplayTruck& truck : match.trucks)
        standings.push_back({truck.playerName, truck.name, match.ScoreAt(i++, match.Duration()), truck.isPlayer});
    StableSort(standings, std::greater(), &ReplayStanding::points);
    return standings;
}

void TellLevel(ReplayMeta& meta, const PublishedLevel& level) {
    meta.levelKind = "community", meta.levelName = level.Name();
    meta.levelKey = meta.publishedLevelId = LocalLevels::IdOf(level);
    if (level.activeRevision) meta.revisionId = level.activeRevision->Id();
    meta.levelVersion = level["Version"].Int();
    meta.levelAuthor = AuthorOf(level);
}

ReplayMeta Meta(std::string gameMode, const PublishedLevel* community, const LevelAsset* builtin) {
    ReplayMeta meta;
    meta.id = NewReplayId();
    meta.createdUtc = DateTime::Now().Text();
    meta.appVersion = Application::Info().version;
    meta.gameMode = std::move(gameMode);
    if (const auto user = ParseAccountAPI::User()) meta.playerName = user->Name();
    if (community) {
        TellLevel(meta, *community);
    } else if (builtin) {
        meta.levelKind = "builtin", meta.levelKey = builtin->prefab, meta.levelName = builtin->levelName;
    }
    if (ReplaySession::league) TellLeague(meta, *ReplaySession::league);
    return meta;
}

Bytes CaptureThumbnail(Camera* camera) {
    if (!camera) return {};
    const Temporary target({.width = ThumbnailWidth, .height = ThumbnailHeight, .depthBits = 24});
    RenderTexture* const before = camera->Target();
    const Rect part = camera->Part();  // the part of the screen that it fills
    camera->SetTarget(&*target), camera->SetPart({0, 0, 1, 1});
    camera->Draw();
    camera->SetTarget(before), camera->SetPart(part);
    const DrawInto reading(&*target);
    return WriteJpeg(Graphics::Read({0, 0, ThumbnailWidth, ThumbnailHeight}), ThumbnailQuality);
}

bool HasThumbnail(const std::string& replayId) {
    const auto row = ReplayLibrary::Find(replayId);
    std::error_code ignored;
    return row && std::filesystem::exists(ReplayLibrary::ThumbnailOf(*row), ignored);
}

}  // namespace

// ---- Creation, and each frame

ReplaySession::ReplaySession() = default;
ReplaySession::~ReplaySession() = default;

ReplaySession& ReplaySession::Instance() {
    if (instance_) return *instance_;
    SceneObject& object = SceneObject::Create("ReplaySession");
    object.KeepAcrossLoads();
    return *(instance_ = &object.Add<ReplaySession>());
}

void ReplaySession::OnAwake() { GameModeMachine::onLoading.Add(this, &ReplaySession::OnModeChanging); }

void ReplaySession::OnPhysics() {
    if (!player_) recorder_.reset();
    // Records from the second step on, since a new truck finds the places of its parts only in its first one.
    if (recorder_ && recorder_->PlayersTruck() != player_) recorder_->ReplacePlayersTruck(*player_);
    const ProfilerScope scope("Recording a replay");
    if (recorder_) recorder_->Sample();
}

void ReplaySession::OnDestroy() {
    recorder_.reset();
    hiddenUi_.reset();
}

// On unless the backend says no, since replays must also work without a backend.
bool ReplaySession::Enabled() { return GameConfig::IsFeatureEnabled(FeatureKey, true); }

void ReplaySession::Discard() {
    if (!instance_) return;
    ReplaySession& session = *instance_;
    session.StopPlayback();
    session.recorder_.reset();
    session.level_.reset();
    session.last_.reset();
    session.lastThumbnail_.clear();
    session.lastRoots_.clear();
    session.offered_ = false;
    ReplayViewer::Dismiss();
}

// ---- Recording

std::optional<std::string> ReplaySession::LeagueId() { return league ? std::optional(league->Id()) : std::nullopt; }

void ReplaySession::BeginRun(std::string gameMode, bool timed, const LevelPtr& level) {
    TruckRoot* const player = Generator::Trucks::playerTruck.Get();
    ReplayGhost::BeginRun(gameMode, level.get(), player, LeagueId());
    if (!Enabled() || !player || (!level && RuntimeSceneEditor::IsRunning())) return;
    ReplaySession& session = Instance();
    Discard();
    ReplayCommentary::MakeVoicesSoon();
    std::vector<TruckRoot*> trucks;
    for (const Ref<TruckRoot>& truck : Generator::Trucks::Spawned()) trucks.push_back(truck.Get());
    session.player_ = player;
    session.level_ = level;
    session.recorder_ =
        std::make_unique<ReplayRecorder>(trucks, player, Meta(std::move(gameMode), level.get(), LevelAsset::current), timed);
    if (const Ref<UITimerCountDown> timer = UITimerCountDown::Instance(); timer && !timer->Stopped())
        SetClock([timer] { return timer ? HudSeconds(*timer) : NAN; }, true);
}

void ReplaySession::BeginMatch(std::string gameMode, const LevelAsset* arena, const TruckRoot& player,
                               std::span<const Racer> racers) {
    if (!Enabled() || IsRecording()) return;
    ReplaySession& session = Instance();
    Discard();
    std::vector<TruckRoot*> trucks;
    for (const Racer& racer : racers) trucks.push_back(racer.truck);
    const bool timed = gameMode == "Drag";
    ReplayMeta meta = Meta(std::move(gameMode), nullptr, arena);
    meta.online = true;
    session.player_ = const_cast<TruckRoot*>(&player);
    session.recorder_ = std::make_unique<ReplayRecorder>(trucks, &player, std::move(meta), timed);
    for (ReplayTruck& truck : session.recorder_->recording->trucks)
        if (const auto racer = std::ranges::find(racers, truck.live.Get(), &Racer::truck);
            racer != racers.end() && !racer->driver.empty())
            truck.playerName = racer->driver;
}

void ReplaySession::EndMatch() {
    if (!IsRecording()) return;
    Finish();
    const Shared match = LastRecording();
    if (match->meta.standings.empty()) match->meta.standings = StandingsOf(*match);
    if (ReplayLibrary::CanShare()) Keep(match, LastThumbnail());
    Snagwire::Goal("Replay: a multiplayer match is kept in My Replays", "A match's replay is stored when it ends",
                   "Drive a match to its end, signed in")
        .Category("Replay")
        .IsTrue(ReplayLibrary::Contains(StoredId(*match)),
                "the finished match was not stored in My Replays (not signed in, or the store failed)");
    Discard();
}

float ReplaySession::HudSeconds(const UITimerCountDown& timer) {
    const bool runs = !timer.Stopped() && !timer.Paused();
    return std::max(0.f, runs ? float(timer.startedTime - Time::Now() + timer.TargetTime()) : timer.CurrentTimeFloat());
}

ReplayRecorder* ReplaySession::Recorder() { return instance_ ? instance_->recorder_.get() : nullptr; }
bool ReplaySession::IsRecording() { return Recorder(); }

void ReplaySession::SetModeName(std::string name) {
    if (Recorder()) Recorder()->recording->meta.modeName = std::move(name);
}

void ReplaySession::SetLevel(std::string id, std::string name) {
    if (!Recorder()) return;
    ReplayMeta& meta = Recorder()->recording->meta;
    meta.levelKind = "community", meta.levelKey = meta.publishedLevelId = std::move(id), meta.levelName = std::move(name);
}
void ReplaySession::SetLevel(const PublishedLevel& level) {
    if (Recorder()) TellLevel(Recorder()->recording->meta, level);
}

void ReplaySession::SetClock(std::function<float()> seconds, bool countdown) {
    if (Recorder()) Recorder()->SetClock(std::move(seconds), countdown);
}

void ReplaySession::SetScore(std::function<std::optional<int>(TruckRoot&)> score) {
    if (Recorder()) Recorder()->SetScore(std::move(score));
}

void ReplaySession::SetPosition(std::function<int(TruckRoot&)> position) {
    if (Recorder()) Recorder()->SetPosition(std::move(position));
}

void ReplaySession::SetFinishTime(const TruckRoot& truck, float seconds) {
    if (Recorder()) Recorder()->SetFinishTime(truck, seconds);
}

void ReplaySession::RetargetTruck(const TruckRoot& truck, TruckRoot* copy) {
    if (Recorder()) Recorder()->RetargetTruck(truck, copy);
}

void ReplaySession::ReplacePlayersTruck(TruckRoot& fresh) {
    ReplayGhost::SetPlayer(fresh);
    if (Recorder()) instance_->player_ = &fresh;
}

void ReplaySession::SetStandings(std::string seriesName, std::vector<ReplayStanding> standings) {
    if (!Recorder()) return;
    ReplayMeta& meta = Recorder()->recording->meta;
    if (!seriesName.empty()) meta.seriesName = std::move(seriesName);
    meta.standings = std::move(standings);
}

void ReplaySession::SetRound(std::string eventId, int round, std::string roundName) {
    if (!Recorder()) return;
    ReplayMeta& meta = Recorder()->recording->meta;
    meta.eventId = std::move(eventId), meta.round = round, meta.roundName = std::move(roundName);
}

std::string ReplaySession::RoundName(int round) {
    if (round == 0) return Language::GetTranslation({"replay_round_qualifying", "QUALIFYING"});
    if (round == 1) return Language::GetTranslation({"QUARTER FINAL", "QUARTER FINAL"});
    if (round == 2) return Language::GetTranslation({"SEMI FINAL", "SEMI FINAL"});
    return round == 3 ? Language::GetTranslation({"FINAL", "FINAL"}) : "";
}

// ---- Results, which may come after the recording has ended

ReplaySession::Shared ReplaySession::Changeable() { return Recorder() ? Recorder()->recording : LastRecording(); }

void ReplaySession::Restore(const Shared& changed) {
    if (changed == LastRecording() && ReplayLibrary::Contains(StoredId(*changed))) Keep(changed, {});
}

void ReplaySession::SetResult(int placement, int racers, float finishTime, bool dnf) {
    const Shared recording = Changeable();
    if (!recording) return;
    ReplayMeta& meta = recording->meta;
    meta.placement = placement, meta.racers = racers, meta.finishTime = finishTime, meta.dnf = dnf;
    if (const int player = recording->PlayerTruck(); player >= 0 && finishTime > 0 && !dnf)
        recording->trucks[player].finishTime = finishTime;
    Restore(recording);
}

void ReplaySession::SetChampionship(const GameEntities::ChampionshipResults* results) {
    const Shared recording = Changeable();
    if (!recording || !results) return;
    ReplayMeta& meta = recording->meta;
    if (const auto* championship = Database::Championship(results->championship))
        meta.seriesName = championship->championshipName;
    const auto entrants = Database::FindChampionshipEntrants(results->oid);
    if (entrants.empty()) return;
    meta.standings.clear();
    for (const auto& entrant : entrants) {
        const std::string truck = TruckName(entrant.truck);
        meta.standings.push_back({entrant.isPlayer && !meta.playerName.empty() ? meta.playerName : truck, truck,
                                  entrant.points, entrant.isPlayer});
    }
    Restore(recording);
}

// ---- The end of a run

void ReplaySession::Finish() {
    ReplaySession& session = *instance_;
    const std::unique_ptr<ReplayRecorder> recorder = std::move(session.recorder_);
    if (!recorder) return;
    session.last_ = recorder->Finish();
    const LevelPtr level = std::move(session.level_);
    if (std::string& author = session.last_->meta.levelAuthor; level && author.empty()) author = AuthorOf(*level);
    session.lastRoots_ = std::move(recorder->rootsAtStart);
    session.lastThumbnail_ = CaptureThumbnail(Generator::Cameras::CurrentRenderCamera());
}

bool ReplaySession::FinishRun() {
    ReplayGhost::Finish();
    if (!instance_ || instance_->offered_) return false;
    ReplaySession& session = *instance_;
    Finish();
    if (!CanWatch()) return false;
    Keep(session.last_, session.lastThumbnail_);
    return session.offered_ = true;
}

void ReplaySession::EndRun() {
    if (FinishRun()) ReplayViewer::Offer();
}

ReplaySession::Shared ReplaySession::LastRecording() { return instance_ ? instance_->last_ : nullptr; }

// The thumbnail of a player's own run was taken at its end. A replay from elsewhere gets one when it is first asked for.
Span ReplaySession::LastThumbnail() {
    if (!instance_) return {};
    Bytes& thumbnail = instance_->lastThumbnail_;
    if (!thumbnail.empty() || !Camera() || HasThumbnail(StoredId(*instance_->last_))) return thumbnail;
    ReplayCompositor& broadcast = *Camera()->Compositor();  // the broadcast's opening would cover the whole picture
    const bool wasOn = broadcast.Enabled();
    broadcast.SetEnabled(false);
    thumbnail = CaptureThumbnail(Camera()->Camera());
    broadcast.SetEnabled(wasOn);
    return thumbnail;
}

std::string ReplaySession::StoredId(const ReplayRecording& recording) {
    return ReplayLibrary::IsEventRound(recording) ? recording.meta.eventId : recording.meta.id;
}

void ReplaySession::Keep(const Shared& recording, Span thumbnail, std::optional<bool> saved) {
    ReplayLibrary::Keep(recording, thumbnail, saved);
    Snagwire::Goal("Replay: a finished run is kept in My Replays", "A run's replay is stored when it ends", "Finish a run")
        .Category("Replay")
        .IsTrue(ReplayLibrary::Contains(StoredId(*recording)),
                "the finished run's replay could not be stored on the device");
}

bool ReplaySession::SetSaved(const Shared& recording, bool save) {
    const auto stored = ReplayLibrary::Store(recording, recording == LastRecording() ? LastThumbnail() : Span(), save);
    if (!stored.Success())
        DialogUtil::ShowReportableError({"replay_save_failed", "Couldn't save the replay."}, stored.Typeless(),
                                        "ReplayLibrary.Store");
    return stored.Success();
}

bool ReplaySession::StarWaiting(const Shared& recording) {
    if (recording != LastRecording() || !ReplayLibrary::FindWaiting(recording->meta.id)) return false;
    Keep(recording, LastThumbnail(), true);
    return true;
}

void ReplaySession::Describe(Type<ReplaySession>& t) { t.Name("ReplaySession").Base<Behaviour>(); }

}  // namespace game
