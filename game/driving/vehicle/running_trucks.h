#pragma once

#include <span>

namespace game {

class TruckRoot;

std::span<TruckRoot* const> RunningTrucks();  // all that are initialised, the first ones first

}  // namespace game
