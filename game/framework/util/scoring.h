#pragma once

#include <string>
#include <string_view>

namespace game::Scoring {

// The games service's id of an achievement ("OWN5") or a leaderboard ("DRAG_7"). Empty, and an error in the log: it has none.
std::string GetKey(std::string_view key);

}  // namespace game::Scoring
