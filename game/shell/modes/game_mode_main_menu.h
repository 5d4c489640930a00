#pragma once

#include "game/shell/game_mode_base.h"

namespace game {

struct ChampionshipInfo;
struct LevelAsset;

// Where the game begins, and where all other modes return to. It always opens on the profile's truck.
class GameModeMainMenu final : public GameModeBase {
public:
    explicit GameModeMainMenu(int truck = 0);
    GameModeMainMenu(const LevelAsset&, const ChampionshipInfo*);  // makes it the current level

    bool HasInterstitial() const override { return false; }
};

}  // namespace game
