#pragma once

#include "game/shell/game_mode_base.h"

namespace game {

// An arena without a clock, opponents or cash. The truck's dents are neither brought along nor kept.
class GameModePractice final : public GameModeBase {
public:
    GameModePractice(int level, bool enableWheelDamage, bool cameraPan);

    bool HasInterstitial() const override { return true; }
    bool IsGameplayMode() const override { return true; }

    const bool enableWheelDamage, skipCameraPan;
};

}  // namespace game
