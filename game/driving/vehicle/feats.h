#pragma once

#include <string_view>

namespace game {

class TruckRoot;

// An achievement for what a truck has done. Players earn it only while they drive the truck themselves: not for a computer,
// another player or a replay.
void ReportFeat(const TruckRoot&, std::string_view achievement);

}  // namespace game
