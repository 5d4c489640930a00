#include "game/modes/levels/scripted/scripted_runner.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/replay/session/replay_session.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/mod_system.h"

using namespace engine;

namespace game {
namespace {

constexpr float kRingRadius = 15;

struct ChosenEntry final : GameModeRunnerBase::IGameModeRunnerParameters {
    explicit ChosenEntry(std::string id) : id(std::move(id)) {}
    std::string id;
};

}  // namespace

std::vector<GameModeRunnerBase::PlayMode> ScriptedGameModeRunner::GetPlayModes() const {
    std::vector<PlayMode> modes;
    for (const ScriptEntryPtr& mode : Get<ScriptedModeData>()->Modes()) modes.push_back(PlayModeFor(*mode));
    return modes;
}

GameModeRunnerBase::PlayMode ScriptedGameModeRunner::PlayModeFor(const ScriptEntry& mode) const {
    return {GamemodeTag() + ":" + mode.id, LanguageKey::Format("{0}: {1}", ModeName(), mode.name),
            mode.enabled && Get<ScriptedModeData>()->ModeToPlay(mode.id), std::make_shared<ChosenEntry>(mode.id)};
}

const Transform& ScriptedGameModeRunner::StartPlace() const { return *Get<ScriptedModeData>()->spawn; }

RunPlace::Pose ScriptedGameModeRunner::SpawnPose(int index, int count) const {
    const Quat start = Heading(StartPlace());
    const Quat facing = Quat::Euler({0, 360.f * float(index) / float(count), 0}) * start;
    const Vec3 radius{0, 0, kRingRadius};
    return {StartPlace().Position() + start * radius - facing * radius, facing};
}

void ScriptedGameModeRunner::OnInitialize() {
    const auto* const chosen = dynamic_cast<const ChosenEntry*>(parameters_.get());
    entry_ = Get<ScriptedModeData>()->ModeToPlay(chosen ? std::optional(chosen->id) : std::nullopt);
    if (!entry_) throw InvalidOperation("This level has no scripted mode that can run");
}

std::vector<RunPlace::Opponent> ScriptedGameModeRunner::OpponentPlaces() const {
    std::vector<RunPlace::Opponent> places;
    for (int index = 1; index <= entry_->aiTrucks; index++) places.push_back({SpawnPose(index, 1 + entry_->aiTrucks)});
    return places;
}

void ScriptedGameModeRunner::OnReady(Run& run) {
    // The script may have been edited in the meantime
    if (const ScriptEntryPtr now = Get<ScriptedModeData>()->Find(entry_->id)) entry_ = now;
    ModSystem::EndModeSession();
    modeStarted_ = false;
    winner_ = nullptr;
    match_ = std::make_unique<ScriptedMatch>();
    match_->allowPlayer = [&run](bool allowed) { run.Hold(!allowed); };
    match_->ended = [this, &run](SceneObject* winner) {
        winner_ = winner;
        run.Finish();
    };
    match_->Add(run.Truck(), run.Place().start);
    for (std::size_t i = 0; i < run.Opponents().size(); i++)
        match_->Add(*run.Opponents()[i], run.Place().opponents[i].start);
}

void ScriptedGameModeRunner::OnCountdown(Run& run) { run.GoAt(Now()); }  // the script counts down itself

void ScriptedGameModeRunner::OnGo(Run& run) {
    GameModeRunnerBase::OnGo(run);
    ReplaySession::SetModeName(entry_->name);
    ModSystem::Instance().StartLevelMode(*entry_, Get<ScriptedModeData>()->ModsFor(GamemodeTag(), entry_->id), false);
}

void ScriptedGameModeRunner::OnRun(Run& run) {
    ModSystem& mods = ModSystem::Instance();
    if (!mods.PropertiesReady() || Time::Delta() <= 0) return;
    if (!std::exchange(modeStarted_, true)) {
        for (SceneObject* each : match_->All()) ModSystem::RaiseTruckSpawned(each);
        ModSystem::RaiseModeStart();
    }
    match_->Tick(Time::Delta());
    if (run.Running()) mods.UpdateLevel(Time::Delta());
}

void ScriptedGameModeRunner::OnLateUpdate() {
    if (match_) match_->TickHud();
}

void ScriptedGameModeRunner::OnRespawned(Run& run) { ModSystem::RaiseRespawn(&run.Truck().GetObject()); }

GameModeRunnerBase::Result ScriptedGameModeRunner::Judge(Run& run, End) {
    ModSystem::RaiseModeEnd();
    TruckInput::ResetAll();
    const auto all = match_->All();
    const int own = match_->Points(&run.Truck().GetObject());
    const int place = 1 + int(std::ranges::count_if(all, [&](SceneObject* other) { return match_->Points(other) > own; }));
    const LanguageKey title = !winner_ ? LanguageKey("run_match_over", "MATCH OVER")
                              : match_->IsLocal(winner_.Get())
                                  ? LanguageKey("run_won", "YOU WIN")
                                  : LanguageKey("run_other_won", "{0} WINS").With(match_->Name(winner_.Get()));
    return {title, LanguageKey("run_rumble_result", "Place {0} of {1}, with {2} points.").With(place, int(all.size()), own),
            own};
}

void ScriptedGameModeRunner::OnTearDown() {
    if (!match_) return;
    for (SceneObject* each : match_->All()) ModSystem::RaiseTruckDespawned(each);
    ModSystem::EndModeSession();
    match_.reset();
}

void ScriptedGameModeRunner::Describe(Type<ScriptedGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.ScriptedGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
