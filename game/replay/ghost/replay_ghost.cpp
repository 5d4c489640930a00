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
#include "game/driving/vehicle/car_controller.h"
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

void ReplayGhost::BeginRun(std::string mode, const Level* level, CarController* player, std::optional<std::string> league) {
    const bool wanted = league ? LeagueWanted() : Wanted();
    // A level that lies only on this machine has no id, and no leaderboard.
    if (!level || level->Id().empty() || !player || (!wanted && !Laddered(mode))) return Stop();
    if (!_instance) {
        SceneObject& object = SceneObject::Create("ReplayGhost");
        object.KeepAcrossLoads();
        _instance = &object.Add<ReplayGhost>();
    }
    _instance->_player = player;
    _instance->Run({std::move(league), level->Id(), std::move(mode)},
                   level->ActiveRevision ? level->ActiveRevision->Id() : "", wanted);
}

void ReplayGhost::Run(Rivals::Course course, std::string revision, bool wanted) {
    _start = Time::Now(), _clock = {}, _running = true, _wanted = wanted;
    if (_scoreboard) _scoreboard->Restart();
    const bool same = std::exchange(_course, course) == course;
    if (!same) _board = nullptr;
    _loadingLadder.Stop();
    if (!_board && Laddered(_course.mode)) _loadingLadder = LoadLadderAsync();
    if (same && _recording && (_ghost || !wanted)) return;
    _loading.Stop();
    _ghost.reset(), _recording.reset(), _pace = {};
    _loading = LoadAsync(std::move(revision));
}

void ReplayGhost::SetClock(std::function<float()> seconds) {
    if (_instance) _instance->_clock = std::move(seconds);
}

void ReplayGhost::Hold() {
    if (_instance) _instance->_start.reset(), _instance->_running = true;
}

void ReplayGhost::Finish() {
    if (_instance) _instance->_running = false;
}

void ReplayGhost::Stop() {
    if (const Ref<ReplayGhost> ghost = std::exchange(_instance, {})) Destroy(&ghost->GetObject());
}

CarController* ReplayGhost::Truck() { return _instance && _instance->_ghost ? _instance->_ghost->Car() : nullptr; }

// ---- Loading

Task<> ReplayGhost::LoadLadderAsync() {
    const auto ladder = co_await Rivals::FindLadderAsync(_course);
    if (!ladder.Success()) co_return;
    _board = ladder.Value();
    if (_scoreboard) _scoreboard->Restart();
}

Task<> ReplayGhost::LoadAsync(std::string revision) {
    const auto say = [this](KeyText key, double seconds = StatusSeconds) {
        if (_wanted) ShowStatus(Language::GetTranslation(LanguageKey(key, "")), seconds);
    };
    const auto fail = [&](const char* what, const std::exception_ptr& why) {
        Log::Warning(what + _course.level + ": " + MessageOf(why));
        say("ghost_unavailable");
    };
    say("ghost_loading", kInfinity);
    const auto found = co_await Rivals::FindRivalAsync(_course);
    if (!found.Success()) co_return say("ghost_unavailable");
    if (!found.Value() || found.Value()->ReplayUrl.empty()) co_return say("ghost_none");
    const auto replay = co_await found.Value()->Download();
    if (!replay.Success()) co_return fail("[Ghost] Replay download failed for level ", replay.Exception());
    if (revision.empty() || replay.Value()->Meta.RevisionId != revision) co_return say("ghost_old_level");
    try {
        Spawn(replay.Value());
        if (_wanted) _statusUntil = 0;
    } catch (const std::exception&) {
        fail("[Ghost] Couldn't build the ghost truck for level ", std::current_exception());
    }
}

void ReplayGhost::Spawn(const ReplayRecording::Shared& recording) {
    const int truck = recording->PlayerTruck();
    if (truck < 0) throw Error("The replay has no player truck.");
    if (_wanted) _ghost.emplace(recording, truck, GetTransform());
    const InputBase* const driver = _player && _course.mode == DragMode ? _player->inputController.get() : nullptr;
    _pace = GhostPace(recording, truck, driver ? driver->dragRacingLine.Get() : nullptr);
    _recording = recording;
}

// ---- Each frame

float ReplayGhost::Elapsed() const {
    if (!_start) return 0;
    const float seconds = _clock ? _clock() : float(Time::Now() - *_start);
    return std::isnan(seconds) ? 0 : seconds;
}

// In a drag race the truck takes as long as the rival who is shown.
float ReplayGhost::GhostTimeScale() const {
    if (!_board || !_scoreboard || _scoreboard->ShownRival() < 0 || _pace.Finish() <= 0) return 1;
    const float seconds = _board->ScoreAt(_scoreboard->ShownRival()) / 1000.f;
    return seconds > 0 ? _pace.Finish() / seconds : 1;
}

void ReplayGhost::OnLateUpdate() {
    const bool visible = _running && !ReplaySession::IsWatching();
    const float elapsed = Elapsed();
    const float time = _recording ? std::clamp(elapsed * GhostTimeScale(), 0.f, _recording->Duration()) : 0;
    if (_ghost) _ghost->Show(visible && _wanted), _ghost->Pose(time);
    if (!IsWired()) return;
    UpdateScoreboard(visible, elapsed, time);
    _status->Class("hidden", !visible || _statusUntil <= Time::Unscaled());
    if (_status->Get() != _statusText) _status->Set(_statusText);
}

GhostScoreboard::Standing ReplayGhost::PlayerStanding(float elapsed, float ghostTime) const {
    if (_course.mode == DragMode) {
        const InputBase* const driver = _player ? _player->inputController.get() : nullptr;
        if (!driver) return {-kInfinity, {}};
        return {_pace.DragKey(elapsed, driver->trackPercentage, driver->dragRacingLine && driver->dragRacingLine->Finished),
                {}};
    }
    const int score = _player && _player->trickController ? _player->trickController->Total : 0;
    const Ref<UITimerCountDown> timer = UITimerCountDown::Instance();
    const float pace =
        _pace.ScoreShare(ghostTime).value_or(timer && timer->TargetTime() > 0 ? Clamp01(elapsed / timer->TargetTime()) : 1);
    return {score < 1 ? 0 : pace > 0 ? float(score) / pace : kInfinity, score, pace};
}

void ReplayGhost::UpdateScoreboard(bool visible, float elapsed, float ghostTime) {
    if (!visible || !_board || TakenScreen::byPhoto || (!_start && _course.mode == DragMode)) return _scoreboard->Hide();
    const std::string passed = _scoreboard->Show(_board, PlayerStanding(elapsed, ghostTime));
    if (!passed.empty() && Time::Unscaled() >= _statusUntil)
        ShowStatus(Language::GetTranslation(LanguageKey("ghost_passed", "Passed {0}!").With(passed)), PassedSeconds);
}

void ReplayGhost::ShowStatus(std::string text, double seconds) {
    _statusText = std::move(text), _statusUntil = Time::Unscaled() + seconds;
}

// ---- Its life

void ReplayGhost::OnAwake() { GameModeMachine::OnLoading.Add(this, &ReplayGhost::OnModeChanging); }

doc::PanelSettings* ReplayGhost::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(0); }
void ReplayGhost::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/ReplayGhost");
}

bool ReplayGhost::WireUI(doc::Element& root) {
    if (!(_status = root.Find<doc::Label>("status"))) return false;
    LocalizeTree(root);
    for (const auto& label : root.FindAll<doc::Label>()) label->SetMarkup(false);  // they show the names of strangers
    _scoreboard.emplace(*root.Find("scoreboard"));
    return true;
}

void ReplayGhost::OnDestroy() {
    _loading.Stop(), _loadingLadder.Stop();
    _ghost.reset();
    UXMLController::OnDestroy();
}

void ReplayGhost::Describe(Type<ReplayGhost>& t) { t.Name("ReplayGhost").Base<UXMLController>(); }

}  // namespace game
