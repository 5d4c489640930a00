#pragma once

#include <string>

namespace game {

class TruckRoot;

// The truck that a tour's steps are about. An error if the player has none.
TruckRoot& PlayerTruck();

float NumberIn(const std::string& word);  // throws if the word is no number

}  // namespace game
