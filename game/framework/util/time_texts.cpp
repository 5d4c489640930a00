#include "game/framework/util/time_texts.h"

#include <fmt/format.h>

#include <cstdlib>

using namespace engine;

namespace game {

std::string ToFileNameString(DateTime time) {
    const DateTime::Calendar at = time.Fields();
    return fmt::format("{:04}-{:02}-{:02}--{:02}-{:02}-{:02}", at.year, at.month, at.day, at.hour, at.minute, at.second);
}

static std::string Count(int count, std::string_view unit) {
    return fmt::format("{} {}{}", count, unit, count == 1 ? "" : "s");
}

std::string ToRelativeTimeString(int days, bool isInPast) {
    days = std::abs(days);
    if (days == 0) return "Today";
    if (days == 1) return isInPast ? "Yesterday" : "Tomorrow";

    std::string text;
    int rest = 0;  // what the larger unit leaves over
    if (days < 7) text = Count(days, "day");
    else if (days < 365) text = Count(days / 7, "week"), rest = days % 7;
    else text = Count(days / 365, "year"), rest = days % 365;
    if (rest >= 7) text += " " + Count(rest / 7, "week");
    else if (rest > 0) text += " " + Count(rest, "day");
    return isInPast ? text + " ago" : text;
}

}  // namespace game

std::string game::TimeConverterUtility::MillisecondsToTimeFormat(int milliseconds) {
    const std::string seconds = fmt::format("{:02}.{:03}", milliseconds / 1000 % 60, milliseconds % 1000);
    return milliseconds < 60'000 ? seconds : fmt::format("{:02}:{}", milliseconds / 60'000 % 60, seconds);
}
