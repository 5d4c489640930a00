#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/core/date_time.h"
#include "engine/types/value.h"
#include "game/framework/localization/culture.h"

// Texts with items, as translators write them: "{0} won {1:N0} coins". An item is the number of an argument, then, if
// wanted, a comma and the least width (negative: aligned to the left), then a colon and a format. {{ and }} are braces.
// What is broken, or has no argument, throws engine::FormatError.
namespace game {

std::string CompositeFormat(std::string_view phrase, std::span<const engine::Value> arguments,
                            const CultureInfo& = CultureInfo::English());

// Formats of numbers, with halves rounded up:
//     N2 1,234.50    F2 1234.50    D3 007    P0 12%
// or a picture of them: "0.##", "$#,##0", "0.0 cm", "+0;-0;none" (positive; negative; zero).
std::string FormatNumber(const engine::Value&, std::string_view format, const CultureInfo& = CultureInfo::English());

// Formats of dates: d short, D long; t and T the time; f, F, g, G both; M a day, Y a month; o for files.
// Or a picture: "MMMM d, yyyy", "yyyyMMdd_HHmmss".
std::string FormatDate(engine::DateTime, std::string_view format, const CultureInfo& = CultureInfo::English());

}  // namespace game
