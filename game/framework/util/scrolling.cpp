#include "game/framework/util/scrolling.h"

#include <cmath>

#include "engine/core/time.h"

namespace VYRFramework {

float PredictStoppingPosition(float position, float speed, float deceleration) {
    constexpr float kSlowest = 1, kLongest = 60;  // units a second; seconds
    const auto step = float(engine::Time::FixedStep());
    const float left = std::pow(deceleration, step);
    for (float seconds = 0; seconds < kLongest; seconds += step) {
        speed *= left;
        if (!(std::abs(speed) >= kSlowest)) break;
        position += speed * step;
    }
    return position;
}

}  // namespace VYRFramework
