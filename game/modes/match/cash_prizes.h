#pragma once

#include <array>

namespace engine {
class NetworkObject;
}

// What a match pays, by place. Each peer pays its own player.
namespace game::MultiplayerCashPrizes {

std::array<int, 4> ForField(int competed);  // less in a small field
// Once for each match, also when the player loses the line at its end and comes back. Gives what was paid.
int Award(const engine::NetworkObject& match, int cash);

}  // namespace game::MultiplayerCashPrizes
