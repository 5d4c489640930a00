#include "game/modes/match/cash_prizes.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>
#include <utility>

#include "engine/net/session/network_object.h"
#include "engine/net/session/session.h"
#include "game/data/store/player.h"

using namespace engine;

namespace game {

int MultiplayerCashPrizes::Award(const NetworkObject& match, int cash) {
    static std::pair<std::string, int> last;
    const SessionInfo* const session = match.Session().Info();
    const std::string key = fmt::format("{}:{}", session ? session->name : "", match.Id().raw);
    if (std::exchange(last.first, key) == key) return last.second;
    last.second = std::max(cash, 0);
    if (last.second > 0) Database::EarnCash(last.second, "multiplayer");
    return last.second;
}

}  // namespace game
