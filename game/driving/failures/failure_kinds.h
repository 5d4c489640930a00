#pragma once

#include <string_view>

#include "game/driving/failures/truck_failure.h"

namespace game {

// Facts about each kind of failure, for tools and tours.
struct FailureKind {
    std::string_view name;
    int points, stages;
};

// The index is the TruckFailureId.
inline constexpr FailureKind kFailureKindTable[kFailureKinds] = {
    {"wheel", 4, 2},      {"suspension", 4, 3},   {"link-rod", 12, 4},    {"locked-wheel", 4, 3},  {"engine", 1, 3},
    {"driveshaft", 2, 2}, {"tire-off", 4, 3},     {"tire-deflate", 4, 2}, {"axle-off", 2, 1},      {"oil-leak", 1, 3},
    {"axle-bend", 4, 1},  {"differential", 4, 1}, {"brake-fade", 4, 2},   {"steering-rack", 2, 2}, {"chassis-twist", 2, 1},
};

}  // namespace game
