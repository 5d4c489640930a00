#pragma once

#include <array>

namespace engine {
class NetworkObject;
}

// Prize money for a match, by place. Each peer pays its own player.
namespace game::MultiplayerCashPrizes {

std::array<int, 4> ForField(int competed);  // prizes for a match with so many drivers: lower if there are few
// Once for each match, also if the player loses the connection at its end and comes back. Gives what was paid.
int Award(const engine::NetworkObject& match, int cash);

}  // namespace game::MultiplayerCashPrizes
