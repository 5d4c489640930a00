#pragma once

#include <map>

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class InputAIRumble;
class UIRumbleScore;

// The player and some computers earn points while they are in the zone, and more for tricks there.
class RumbleGameModeRunner final : public GameModeRunnerBase {
public:
    bool CanReloadTruck() const override { return false; }  // scores are kept by truck
    float ScoreOf(const CarController& truck) const { return scores_.at(&truck); }

    static void Describe(engine::Type<RumbleGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    void OnSetUp() override;
    void OnGo() override;
    void OnRun() override;
    void OnTearDown() override;

    void AddOpponents();
    void ChooseTargets();
    void OnTimeUp();

    std::vector<Ref<CarController>> trucks_;  // the player's first
    std::vector<std::shared_ptr<InputAIRumble>> drivers_;
    std::map<const CarController*, float> scores_;
    std::vector<engine::Subscription> tricks_;
    Ref<UIRumbleScore> display_;
    double nextTargets_ = 0, nextDisplay_ = 0;
};

}  // namespace game
