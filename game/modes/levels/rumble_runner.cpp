#include "game/modes/levels/rumble_runner.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/gamemodes/rumble_data.h"
#include "game/modes/levels/rumble_score.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr float kOpponentPower = 3.4f;

const Transform& RumbleGameModeRunner::StartPlace() const { return *Get<RumbleData>()->spawns.front(); }

void RumbleGameModeRunner::OnSetUp() {
    trucks_ = {truck};
    AddOpponents();
    std::vector<CarController*> rows;
    for (const auto& each : trucks_) rows.push_back(each.Get()), scores_[each.Get()] = 0;
    display_ = &CreateDisplay<UIRumbleScore>("ui_rumble");
    display_->Initialise(rows, Get<RumbleData>()->m_rumbleZone.Get());
    PrepareClock(*display_->timer, Get<RumbleData>()->MatchDuration(), [this] { OnTimeUp(); });
}

void RumbleGameModeRunner::AddOpponents() {
    const RumbleData& match = *Get<RumbleData>();
    std::vector<const Transform*> places;
    for (int i = 1; i < match.PlayerCount(); i++) places.push_back(match.spawns[std::size_t(i)].Get());
    for (const auto& opponent : CreateOpponents(places, kOpponentPower)) trucks_.push_back(opponent);
}

void RumbleGameModeRunner::OnGo() {
    nextTargets_ = 0;
    for (std::size_t own = 1; own < trucks_.size(); own++) {
        auto others = trucks_;
        std::erase(others, trucks_[own]);
        drivers_.push_back(std::make_shared<InputAIRumble>(std::move(others), Get<RumbleData>()->m_rumbleZone.Get()));
        trucks_[own]->AddController(drivers_.back());
        drivers_.back()->Initialise(*trucks_[own]);
    }
    for (const auto& each : trucks_)
        if (each->trickController)
            tricks_.push_back(each->trickController->OnTricking.Add([this](CarController& by, Trick&, float points) {
                const RumbleZoneData& zone = *Get<RumbleData>()->m_rumbleZone;
                if (CurrentPhase() == Phase::Running && zone.IsTruckInZone(by))
                    scores_[&by] += points * zone.m_trickMultiplier;
            }));
}

void RumbleGameModeRunner::OnRun() {
    const RumbleZoneData& zone = *Get<RumbleData>()->m_rumbleZone;
    zone.m_trucksInZone.ForEach([&](CarController& inside) { scores_[&inside] += zone.m_pointsPerSecond * Time::Delta(); });
    if (Time::Reached(nextTargets_)) ChooseTargets();
    if (!Time::Reached(nextDisplay_)) return;
    nextDisplay_ = Time::Now() + 0.1;
    display_->UpdateScores(scores_);
}

void RumbleGameModeRunner::ChooseTargets() {
    nextTargets_ = Time::Now() + std::max(Get<RumbleData>()->m_aiTargetSwitchInterval, 5.f);
    for (const auto& computer : drivers_) computer->SwitchTarget();
}

void RumbleGameModeRunner::OnTimeUp() {
    for (std::size_t own = 1; own < trucks_.size(); own++) trucks_[own]->AddController(std::make_shared<InputNone>());
    const float own = ScoreOf(*truck);
    const int place = 1 + int(std::ranges::count_if(scores_, [own](const auto& other) { return other.second > own; }));
    Finish(place == 1 ? LanguageKey("run_won", "YOU WIN") : LanguageKey("run_time_up", "TIME UP"),
           LanguageKey("run_rumble_result", "Place {0} of {1}, with {2} points.")
               .With(place, int(trucks_.size()), RoundToInt(own)),
           RoundToInt(own));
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
