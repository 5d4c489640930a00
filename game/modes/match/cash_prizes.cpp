#include "game/modes/match/cash_prizes.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>

#include "engine/assets/preferences.h"
#include "engine/net/session/session.h"
#include "game/data/store/player.h"

using namespace engine;

namespace game {

// The last match that has paid, and how much.
static constexpr std::string_view kPaidMatch = "MP_PAID_MATCH", kPaidCash = "MP_PAID_CASH";

// Sessions of matches have random names, so no two matches share a key.
static std::string KeyOf(const NetworkSession& session, NetworkId match) {
    return fmt::format("{}:{}", session.Info() ? session.Info()->name : "", match.raw);
}

bool MultiplayerCashPrizes::WasAwarded(const NetworkSession& session, NetworkId match) {
    return Preferences::Text(kPaidMatch) == KeyOf(session, match);
}

int MultiplayerCashPrizes::Award(const NetworkSession& session, NetworkId match, int cash) {
    if (WasAwarded(session, match)) return Preferences::Int(kPaidCash);
    cash = std::max(cash, 0);
    Preferences::Set(kPaidMatch, KeyOf(session, match));
    Preferences::Set(kPaidCash, cash);
    Preferences::Save();
    if (cash > 0) Database::EarnCash(cash, "multiplayer");
    return cash;
}

}  // namespace game
