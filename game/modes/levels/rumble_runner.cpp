#include "game/modes/levels/rumble_runner.h"

#include <algorithm>
#include <ranges>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/gamemodes/rumble_data.h"
#include "game/modes/levels/rumble_score.h"
#include "game/run/player_truck.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

const Transform& RumbleGameModeRunner::StartPlace() const { return *Get<RumbleData>()->spawns.front(); }

std::vector<RunPlace::Opponent> RumbleGameModeRunner::OpponentPlaces() const {
    std::vector<RunPlace::Opponent> places;
    for (const auto& spawn : Get<RumbleData>()->spawns | std::views::take(Get<RumbleData>()->PlayerCount()))
        places.push_back({RunPlace::Pose::On(*spawn)});
    places.erase(places.begin());  // the first place is the player's
    return places;
}

RunRules RumbleGameModeRunner::Rules() const {
    RunRules rules = GameModeRunnerBase::Rules();
    rules.seconds = Get<RumbleData>()->MatchDuration();
    return rules;
}

void RumbleGameModeRunner::OnReady(Run& run) {
    trucks_ = {&run.Truck()};
    std::ranges::copy(run.Opponents(), std::back_inserter(trucks_));
    for (const auto& each : trucks_) scores_[each.Get()] = 0;
    display_ = &ShowDisplay<UIRumbleScore>(run, "ui_rumble");
    run.ShowClock(*display_->timer);
}

void RumbleGameModeRunner::OnGo(Run& run) {
    GameModeRunnerBase::OnGo(run);
    std::vector<TruckRoot*> rows;
    for (const auto& each : trucks_) rows.push_back(each.Get());
    // shown only now: the start lights were in the same place
    display_->Initialise(rows, Get<RumbleData>()->rumbleZone.Get());
    nextTargets_ = 0;
    for (std::size_t own = 1; own < trucks_.size(); own++) {
        auto others = trucks_;
        std::erase(others, trucks_[own]);
        drivers_.push_back(std::make_shared<InputAIRumble>(std::move(others), Get<RumbleData>()->rumbleZone.Get()));
        trucks_[own]->AddController(drivers_.back());
        drivers_.back()->Initialise(*trucks_[own]);
        trucks_[own]->trickController->Enable();  // else only the player's tricks would count
    }
    for (const auto& each : trucks_)
        if (each->trickController)
            tricks_.push_back(each->trickController->onTricking.Add([this](TruckRoot& by, Trick&, float points) {
                const RumbleZoneData& zone = *Get<RumbleData>()->rumbleZone;
                if (this->run_->Running() && zone.IsTruckInZone(by)) scores_[&by] += points * zone.trickMultiplier;
            }));
}

void RumbleGameModeRunner::OnRun(Run&) {
    const RumbleZoneData& zone = *Get<RumbleData>()->rumbleZone;
    zone.trucksInZone.ForEach([&](TruckRoot& inside) { scores_[&inside] += zone.pointsPerSecond * Time::Delta(); });
    if (Time::Reached(nextTargets_)) ChooseTargets();
    if (!Time::Reached(nextDisplay_)) return;
    nextDisplay_ = Time::Now() + 0.1;
    display_->UpdateScores(scores_);
}

void RumbleGameModeRunner::ChooseTargets() {
    nextTargets_ = Time::Now() + std::max(Get<RumbleData>()->aiTargetSwitchInterval, 5.f);
    for (const auto& computer : drivers_) computer->SwitchTarget();
}

GameModeRunnerBase::Result RumbleGameModeRunner::Judge(Run& run, End) {
    for (const auto& opponent : run.Opponents()) opponent->AddController(std::make_shared<InputPullUp>());
    const float own = ScoreOf(run.Truck());
    const int place = 1 + int(std::ranges::count_if(scores_, [own](const auto& other) { return other.second > own; }));
    return {place == 1 ? LanguageKey("run_won", "YOU WIN") : LanguageKey("run_time_up", "TIME UP"),
            LanguageKey("run_rumble_result", "Place {0} of {1}, with {2} points.")
                .With(place, int(trucks_.size()), RoundToInt(own)),
            RoundToInt(own)};
}

void RumbleGameModeRunner::OnTearDown() {
    tricks_.clear();
    drivers_.clear();
    scores_.clear();
    trucks_.clear();
}

void RumbleGameModeRunner::Describe(Type<RumbleGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.RumbleGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
