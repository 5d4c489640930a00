#include "game/shell/modes/game_mode_main_menu.h"

#include "game/data/records/level_asset.h"

namespace game {

GameModeMainMenu::GameModeMainMenu(int) : GameModeBase("GameModeMainMenu") {}

GameModeMainMenu::GameModeMainMenu(const LevelAsset& level, const ChampionshipInfo*) : GameModeMainMenu() {
    LevelAsset::Current = &level;
}

}  // namespace game
