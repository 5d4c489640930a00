#pragma once

namespace engine {
class NetworkObject;
}

// Each peer pays its own player what MultiplayerCashPrizes::ForField gives for a match.
namespace game::MultiplayerCashPrizes {

// Once for each match, also if the player loses the connection at its end and comes back. Gives what was paid.
int Award(const engine::NetworkObject& match, int cash);

}  // namespace game::MultiplayerCashPrizes
