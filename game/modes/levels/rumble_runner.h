#pragma once

#include <map>

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class InputAIRumble;
class UIRumbleScore;

// The player and some computer drivers earn points while they are in the zone, and more for tricks there.
class RumbleGameModeRunner final : public GameModeRunnerBase {
public:
    float ScoreOf(const TruckRoot& truck) const { return scores_.at(&truck); }

    void OnReady(Run&) override;
    void OnGo(Run&) override;
    void OnRun(Run&) override;

    static void Describe(engine::Type<RumbleGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    std::vector<RunPlace::Opponent> OpponentPlaces() const override;
    RunRules Rules() const override;
    Result Judge(Run&, End) override;
    float PointsSoFar(const Run& run) const override { return ScoreOf(run.Truck()); }
    void OnTearDown() override;

    void ChooseTargets();

    std::vector<Ref<TruckRoot>> trucks_;  // the player's first
    std::vector<std::shared_ptr<InputAIRumble>> drivers_;
    std::map<const TruckRoot*, float> scores_;
    std::vector<engine::Subscription> tricks_;
    Ref<UIRumbleScore> display_;
    double nextTargets_ = 0, nextDisplay_ = 0;
};

}  // namespace game
