#include "game/levels/career/game_mode_practice.h"

#include "game/data/store/levels.h"

namespace game {

GameModePractice::GameModePractice(int level, bool enableWheelDamage, bool cameraPan)
    : GameModeBase("GameModePractice"), enableWheelDamage(enableWheelDamage), skipCameraPan(cameraPan) {
    LevelAsset::Current = Database::Level(level);
    ChampionshipInfo::Current = nullptr;
}

}  // namespace game
