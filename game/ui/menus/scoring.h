#pragma once

#include <string>
#include <string_view>

namespace game::Scoring {

// The games service's id of an achievement or a leaderboard. The game is not registered with any, so the name serves.
inline std::string GetKey(std::string_view key) { return std::string(key); }

}  // namespace game::Scoring
