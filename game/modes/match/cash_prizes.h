#pragma once

#include "engine/net/session/ids.h"

namespace engine {
class NetworkSession;
}

// Each peer pays its own player what MultiplayerCashPrizes::ForField gives for a match: once, also if the player loses the
// connection at its end and comes back, or starts the game anew.
namespace game::MultiplayerCashPrizes {

int Award(const engine::NetworkSession&, engine::NetworkId match, int cash);  // gives what was paid, now or before
bool WasAwarded(const engine::NetworkSession&, engine::NetworkId match);

}  // namespace game::MultiplayerCashPrizes
