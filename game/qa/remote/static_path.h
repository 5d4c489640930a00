#pragma once

#include <string_view>

#include "engine/core/error.h"
#include "game/qa/remote/value_json.h"

// Values of the whole program by the way to them: a type, and then members and items. "Time.scale", "Trucks.All[2].name",
// "Shop.prices[\"hound\"]"
namespace game {

// An item or object on the way isn't there, though it may come.
struct NothingThere : engine::ArgumentError {
    using ArgumentError::ArgumentError;
};

engine::Value ValueAt(std::string_view path);  // throws NothingThere, or another ArgumentError if there is no such way

Json StaticValue(std::string_view path);  // for whoever looks again and again: null while nothing is there

}  // namespace game
