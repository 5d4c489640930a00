#pragma once

#include <span>
#include <string>

#include "game/driving/failures/truck_failure.h"
#include "game/framework/localization/language_key.h"

namespace game {

// What is wrong with a truck, in the player's language: its bodywork (0 to 1), then a line for each failure.
std::string BuildProblemList(float total, std::span<const TruckFailure>);

LanguageKey FailureLabel(const TruckFailure&);  // "Flat tyre (rear left)"

}  // namespace game
