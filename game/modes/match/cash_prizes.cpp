#include "game/modes/match/cash_prizes.h"

#include <algorithm>
#include <cmath>

#include "game/data/store/player.h"

namespace game {

static constexpr std::array FullField = {10000, 5000, 2000, 2000};

std::array<int, 4> MultiplayerCashPrizes::ForField(int competed) {
    std::array prizes = FullField;
    const auto field = float(std::clamp(competed, 1, int(prizes.size())));
    for (int& prize : prizes) prize = int(std::nearbyint(float(prize) * field / float(prizes.size())));
    return prizes;
}

int MultiplayerCashPrizes::Award(int cash) {
    if (cash < 1) return 0;
    Database::EarnCash(cash, "multiplayer");
    Database::Save();
    return cash;
}

}  // namespace game
