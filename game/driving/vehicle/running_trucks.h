#pragma once

#include <span>

namespace game {

class TruckRoot;

std::span<TruckRoot* const> RunningTrucks();  // all trucks that are initialised, in the order in which they were

}  // namespace game
