#pragma once

#include <array>

// What a match pays, by place. Each peer pays its own player.
namespace game::MultiplayerCashPrizes {

std::array<int, 4> ForField(int competed);  // less in a small field
int Award(int cash);                        // gives what was paid

}  // namespace game::MultiplayerCashPrizes
