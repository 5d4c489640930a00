#include "game/framework/localization/clock_texts.h"

#include <fmt/format.h>

#include <cmath>

namespace game::TimeHelperS {

// The decimal places of the seconds, cut off: tenths if `of` is 10, hundredths if it is 100.
static int Part(float seconds, int of) { return int(std::fmod(seconds * float(of), float(of))); }

std::string MMSS(float seconds) { return fmt::format("{:02}:{:02}", int(seconds) / 60, int(seconds) % 60); }

std::string SSmmmDot(float seconds) { return fmt::format("{:02}.{:03}", int(seconds) % 60, Part(seconds, 1000)); }

std::string SmmmDot(float seconds) {
    const int whole = int(seconds) % 60;
    return whole >= 10 ? SSmmmDot(seconds) : fmt::format("{}.{:03}", whole, Part(seconds, 1000));
}

std::string MSSmm(float seconds) {
    if (seconds < 60) return SSmmmDot(seconds);
    return fmt::format("{}:{:02}.{:02}", int(seconds) / 60 % 10, int(seconds) % 60, Part(seconds, 100));
}

}  // namespace game::TimeHelperS
