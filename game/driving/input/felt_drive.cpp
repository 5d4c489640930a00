#include "game/driving/input/felt_drive.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/rumble.h"
#include "engine/physics/body.h"
#include "game/driving/hud/controls.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

void FeltDrive::Step(const TruckRoot& truck) {
    constexpr float kCalm = 18, kHardest = 110;  // m/s²: braking is below, a fall from 8 m beyond
    constexpr float kDies = 4;                   // a second
    constexpr double kEvery = 0.08;              // seconds: pads are slow
    if (!Vibration::vibration || !truck.chassis) return;
    const float seconds = Time::Delta();
    const Vec3 now = truck.chassis->Velocity(), change = now - std::exchange(velocity_, now);
    const float hit = Clamp01((Length(change) / seconds - kCalm) / (kHardest - kCalm));
    jolt_ = std::max(hit, jolt_ - kDies * seconds);
    if (!Time::Reached(next_)) return;
    next_ = Time::Now() + kEvery;
    const Drivetrain& train = *truck.drivetrain;
    const float revs = Clamp01((train.rpm - train.minRPM) / std::max(train.maxRPM - train.minRPM, 1.f));
    Input::Rumbled.Raise({jolt_, std::max(0.6f * jolt_, 0.12f * revs * truck.pedals.throttle), 0.2f});
}

}  // namespace game
