#include "game/replay/ghost/replay_ghost.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/data/store/settings.h"
#include "game/driving/input/input_base.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/taken_screen.h"
#include "game/online/levels/published_level.h"
#include "game/replay/session/replay_session.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/timers.h"

using namespace engine;
using game::Database::SystemPropertyEnum;

namespace game {

static bool Setting(SystemPropertyEnum which, bool otherwise) {
    const auto saved = Database::GetSystemProperty(which);
    return saved ? saved->valBool : otherwise;
}

bool ReplayGhost::Wanted() { return Setting(SystemPropertyEnum::GhostMode, false); }
bool ReplayGhost::LeagueWanted() { return Setting(SystemPropertyEnum::LeagueGhostMode, true); }

void ReplayGhost::SetWanted(bool on) {
    for (auto which : {SystemPropertyEnum::GhostMode, SystemPropertyEnum::LeagueGhostMode})
        Database::SetSystemProperty(which, on);
}

// ---- Runs

void ReplayGhost::BeginRun(std::string mode, const Level* level, TruckRoot* player, std::optional<std::string> league) {
    const bool wanted = league ? LeagueWanted() : Wanted();
    // A level that lies only on this machine has no id, and no leaderboard.
    if (!level || level->Id().empty() || !player || (!wanted && !Laddered(mode))) return Stop();
    if (!instance_) {
        SceneObject& object = SceneObject::Create("ReplayGhost");
        object.KeepAcrossLoads();
        instance_ = &object.Add<ReplayGhost>();
    }
    instance_->player_ = player;
    instance_->Run({std::move(league), level->Id(), std::move(mode)},
                   level->activeRevision ? level->activeRevision->Id() : "", wanted);
}

void ReplayGhost::Run(Rivals::Course course, std::string revision, bool wanted) {
    start_ = Time::Now(), clock_ = {}, finish_.reset(), running_ = true, wanted_ = wanted;
    if (scoreboard_) scoreboard_->Restart();
    const bool same = std::exchange(course_, course) == course;
    if (IsWired()) Root()->Class("below-lights", course_.mode == DragMode);
    if (!same) board_ = nullptr;
    loadingLadder_.Stop();
    if (!board_ && Laddered(course_.mode)) loadingLadder_ = LoadLadderAsync();
    if (same && recording_ && (ghost_ || !wanted)) return;
    loading_.Stop();
    ghost_.reset(), recording_.reset(), pace_ = {};
    loading_ = LoadAsync(std::move(revision));
}

void ReplayGhost::SetPlayer(TruckRoot& truck) {
    if (instance_) instance_->player_ = &truck;
}

void ReplayGhost::SetClock(std::function<float()> seconds) {
    if (instance_) instance_->clock_ = std::move(seconds);
}

void ReplayGhost::Hold() {
    if (instance_) instance_->start_.reset(), instance_->running_ = true;
}

void ReplayGhost::Finish() {
    if (instance_) instance_->running_ = false;
}

void ReplayGhost::Stop() {
    if (const Ref<ReplayGhost> ghost = std::exchange(instance_, {})) Destroy(&ghost->GetObject());
}

TruckRoot* ReplayGhost::Truck() { return instance_ && instance_->ghost_ ? instance_->ghost_->Car() : nullptr; }

// ---- Loading

Task<> ReplayGhost::LoadLadderAsync() {
    const auto ladder = co_await Rivals::FindLadderAsync(course_);
    if (!ladder.Success()) co_return;
    board_ = ladder.Value();
    if (scoreboard_) scoreboard_->Restart();
}

Task<> ReplayGhost::LoadAsync(std::string revision) {
    const auto say = [this](KeyText key, double seconds = StatusSeconds) {
        if (wanted_) ShowStatus(Language::GetTranslation(LanguageKey(key, "")), seconds);
    };
    const auto fail = [&](const char* what, const std::exception_ptr& why) {
        Log::Warning(what + course_.level + ": " + MessageOf(why));
        say("ghost_unavailable");
    };
    say("ghost_loading", kInfinity);
    const auto found = co_await Rivals::FindRivalAsync(course_);
    if (!found.Success()) co_return say("ghost_unavailable");
    if (!found.Value() || found.Value()->replayUrl.empty()) co_return say("ghost_none");
    const auto replay = co_await found.Value()->Download();
    if (!replay.Success()) co_return fail("[Ghost] Replay download failed for level ", replay.Exception());
    if (revision.empty() || replay.Value()->meta.revisionId != revision) co_return say("ghost_old_level");
    try {
        Spawn(replay.Value());
        if (wanted_) statusUntil_ = 0;
    } catch (const std::exception&) {
        fail("[Ghost] Couldn't build the ghost truck for level ", std::current_exception());
    }
}

void ReplayGhost::Spawn(const ReplayRecording::Shared& recording) {
    const int truck = recording->PlayerTruck();
    if (truck < 0) throw Error("The replay has no player truck.");
    if (wanted_) ghost_.emplace(recording, truck, GetTransform());
    const InputBase* const driver = player_ && course_.mode == DragMode ? player_->inputController.get() : nullptr;
    pace_ = GhostPace(recording, truck, driver ? driver->dragRacingLine.Get() : nullptr);
    recording_ = recording;
}

// ---- Each frame

float ReplayGhost::Elapsed() const {
    if (!start_) return 0;
    const float seconds = clock_ ? clock_() : float(Time::Now() - *start_);
    return std::isnan(seconds) ? 0 : seconds;
}

// In a drag race, the ghost's run is stretched so that it takes as long as the run of the rival who is shown.
float ReplayGhost::GhostTimeScale() const {
    if (!board_ || !scoreboard_ || scoreboard_->ShownRival() < 0 || pace_.Finish() <= 0) return 1;
    const float seconds = board_->ScoreAt(scoreboard_->ShownRival()) / 1000.f;
    return seconds > 0 ? pace_.Finish() / seconds : 1;
}

void ReplayGhost::OnLateUpdate() {
    const bool visible = running_ && !ReplaySession::IsWatching();
    const float elapsed = Elapsed();
    const float time = recording_ ? std::clamp(elapsed * GhostTimeScale(), 0.f, recording_->Duration()) : 0;
    if (ghost_) ghost_->Show(visible && wanted_), ghost_->Pose(time);
    if (!IsWired()) return;
    UpdateScoreboard(visible, elapsed, time);
    status_->Class("hidden", !visible || statusUntil_ <= Time::Unscaled());
    if (status_->Get() != statusText_) status_->Set(statusText_);
}

GhostScoreboard::Standing ReplayGhost::PlayerStanding(float elapsed, float ghostTime) {
    if (course_.mode == DragMode) {
        const InputBase* const driver = player_ ? player_->inputController.get() : nullptr;
        if (!driver) return {-kInfinity, {}};
        const bool finished = driver->dragRacingLine && driver->dragRacingLine->finished;
        if (finished && !finish_) finish_ = elapsed;
        return {pace_.DragKey(finish_.value_or(elapsed), driver->trackPercentage, finished), {}};
    }
    const int score = player_ && player_->trickController ? player_->trickController->total : 0;
    const Ref<UITimerCountDown> timer = UITimerCountDown::Instance();
    const float pace =
        pace_.ScoreShare(ghostTime).value_or(timer && timer->TargetTime() > 0 ? Clamp01(elapsed / timer->TargetTime()) : 1);
    return {score < 1 ? 0 : pace > 0 ? float(score) / pace : kInfinity, score, pace};
}

void ReplayGhost::UpdateScoreboard(bool visible, float elapsed, float ghostTime) {
    constexpr float kLightsStay = 0.6f;  // seconds that the green lights stay on; in freestyle, the board has the same place
    const bool isFree = start_ && (course_.mode == DragMode || elapsed > kLightsStay);
    if (!visible || !board_ || TakenScreen::byPhoto || !isFree) return scoreboard_->Hide();
    const std::string passed = scoreboard_->Show(board_, PlayerStanding(elapsed, ghostTime));
    if (!passed.empty() && Time::Unscaled() >= statusUntil_)
        ShowStatus(Language::GetTranslation(LanguageKey("ghost_passed", "Passed {0}!").With(passed)), PassedSeconds);
}

void ReplayGhost::ShowStatus(std::string text, double seconds) {
    statusText_ = std::move(text), statusUntil_ = Time::Unscaled() + seconds;
}

// ---- Creation and end

void ReplayGhost::OnAwake() { GameModeMachine::onLoading.Add(this, &ReplayGhost::OnModeChanging); }

doc::PanelSettings* ReplayGhost::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(0); }
void ReplayGhost::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/ReplayGhost");
}

bool ReplayGhost::WireUI(doc::Element& root) {
    if (!(status_ = root.Find<doc::Label>("status"))) return false;
    LocalizeTree(root);
    for (const auto& label : root.FindAll<doc::Label>()) label->SetMarkup(false);  // the labels show names of other players
    scoreboard_.emplace(*root.Find("scoreboard"));
    root.Class("below-lights", course_.mode == DragMode);
    return true;
}

void ReplayGhost::OnDestroy() {
    loading_.Stop(), loadingLadder_.Stop();
    ghost_.reset();
    UXMLController::OnDestroy();
}

void ReplayGhost::Describe(Type<ReplayGhost>& t) { t.Name("ReplayGhost").Base<UXMLController>(); }

}  // namespace game
