#pragma once

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

// Players drive at once, and for as long as they like.
class FreeroamGameModeRunner final : public GameModeRunnerBase {
public:
    static void Describe(engine::Type<FreeroamGameModeRunner>&);

    void OnReady(Run&) override;
    void OnNewTruck(Run& run) override { OnReady(run); }

private:
    const engine::Transform& StartPlace() const override;
};

class FreestyleGameModeRunner final : public GameModeRunnerBase {
public:
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    static void Describe(engine::Type<FreestyleGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    Result Judge(Run&, End) override;
    float PointsSoFar(const Run&) const override;
};

}  // namespace game
