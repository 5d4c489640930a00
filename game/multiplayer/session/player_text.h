#pragma once

#include <fmt/format.h>

#include "engine/net/session/ids.h"

// In logs, players count from 0: the first is "P0".
template <> struct fmt::formatter<engine::PlayerRef> : fmt::formatter<int> {
    auto format(engine::PlayerRef player, format_context& to) const {
        return fmt::format_to(to.out(), "P{}", player.number - 1);
    }
};
