#pragma once

#include "game/modes/career/career_event.h"
#include "game/modes/career/game_mode_arena.h"

namespace game {

// An arena without a clock, opponents or cash. The truck's dents are neither brought along nor kept.
class GameModePractice final : public GameModeArena {
public:
    // The camera's flight over the arena is shown even if `cameraPan` is false.
    GameModePractice(int level, bool enableWheelDamage, bool cameraPan);

    void OnReady(Run&) override;
    void OnNewTruck(Run&) override;  // starts the practice again, with the camera's look round
    void OnOver(Run&, End) override { BackToMenu(); }

private:
    RunRules Rules() const override { return Rules::Practice(); }
    std::shared_ptr<GameModeBase> Restarted() const override;

    const bool enableWheelDamage_;
};

}  // namespace game
