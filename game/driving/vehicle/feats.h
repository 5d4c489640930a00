#pragma once

#include <string_view>

namespace game {

class TruckRoot;

// An achievement for what a truck has done. It is the player's only while he drives it himself: not a computer, not another
// player, and not a replay.
void ReportFeat(const TruckRoot&, std::string_view achievement);

}  // namespace game
