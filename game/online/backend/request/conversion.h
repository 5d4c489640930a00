#pragma once

#include <concepts>
#include <optional>
#include <string>

#include "engine/net/parse/data.h"

// Turns what the backend answers into what a caller wants.
namespace game::Conversion {

engine::Parse::Data AsNumber(const engine::Parse::Data&);  // also "12", true and "TRUE"; none for what is no number
std::string TextOf(const engine::Parse::Data&);            // of a text, number, truth value or date; else empty

// Nothing: it does not fit. No value gives T's default. Lists are engine::List, records std::shared_ptr.
template <class T> std::optional<T> ConvertTo(const engine::Parse::Data& value) {
    if (!value) return std::optional<T>(std::in_place);
    if constexpr (std::same_as<T, bool>) return AsNumber(value).To<double>().transform([](double n) { return n != 0; });
    else if constexpr (std::is_arithmetic_v<T>) return AsNumber(value).To<T>();
    else return value.To<T>();
}

}  // namespace game::Conversion
