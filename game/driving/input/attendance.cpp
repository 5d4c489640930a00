#include "game/driving/input/attendance.h"

#include <cmath>

using namespace engine;

namespace game {

// A hand moves a stick slowly, or balances a wheelie by a trigger. So what counts is how far each has come since it last
// counted, not in one step.
static bool Differ(const Pedals& a, const Pedals& b) {
    constexpr float kClear = 0.1f;  // share of the range
    return std::abs(a.throttle - b.throttle) > kClear || std::abs(a.braking - b.braking) > kClear ||
           std::abs(a.steering - b.steering) > kClear || std::abs(a.rearSteering - b.rearSteering) > kClear;
}

bool Attendance::Counts(const Pedals& now, bool flies) {
    constexpr double kUnattended = 10;  // seconds; longer than most run-ups with their jump
    if (Differ(now, held_)) held_ = now, Begin();
    const bool isDriven = Time::Now() - movedAt_ < kUnattended;
    if (!flies) tookOffDriven_ = isDriven;
    return isDriven || tookOffDriven_;
}

}  // namespace game
