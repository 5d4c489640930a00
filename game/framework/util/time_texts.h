#pragma once

#include <string>

#include "engine/core/date_time.h"

namespace game {

std::string ToFileNameString(engine::DateTime);                    // "2031-05-04--16-20-05"
std::string ToRelativeTimeString(int days, bool isInPast = true);  // "Yesterday", "1 week 2 days ago"

}  // namespace game

namespace game::TimeConverterUtility {

std::string MillisecondsToTimeFormat(int milliseconds);  // of a race: "59.999", "01:01.234". Whole hours are dropped

}  // namespace game::TimeConverterUtility
