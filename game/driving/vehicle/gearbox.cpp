// Shifting, by hand and by itself.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

bool Drivetrain::MayShift(int target) const {
    return !changingGear && target >= 0 && target < int(gearRatios.size()) && (autoClutch || clutchPosition <= 0.5f);
}

void Drivetrain::Shift(int target) {
    if (MayShift(target)) BeginShift(target, gear == neutral && target == first);
}
void Drivetrain::ShiftUp() {
    if (MayShift(gear + 1)) BeginShift(gear + 1, gear == neutral);
}
void Drivetrain::ShiftDown() {
    if (MayShift(gear - 1)) BeginShift(gear - 1, gear == neutral);
}

void Drivetrain::LeaveReverse() {
    if (carcontroller_) carcontroller_->reverse = false;  // null before Initialise
    if (std::min(gear, nextGear) >= neutral) return;
    DisengageClutch();
    changingGear = false;
    gear = nextGear = neutral;
}

void Drivetrain::BeginShift(int target, bool atOnce) {
    if (autoClutch) DisengageClutch();
    nextGear = target;
    if (target == neutral) {
        gear = target;
        return;
    }
    shiftTriggered = true;
    if (atOnce) {
        gear = target;
        return;
    }
    changingGear = true;
    lastShiftTime_ = Time::Now();
}

void Drivetrain::AdvanceShift() {
    const double shiftTime = (Time::Now() - lastShiftTime_) / shiftSpeed;
    if (shiftTime >= 0.5) gear = neutral;
    if (!Time::Reached(lastShiftTime_ + shiftSpeed)) return;
    changingGear = false;
    gear = nextGear;
}

bool Drivetrain::Gripping() const { return clutch_.locked && std::abs(slipRatio) / idealSlipRatio <= 0.5f; }

void Drivetrain::ChooseGear() {
    autoClutch = true;
    if (!canShiftAgain_ && Time::Reached(shiftDelay_ + 1.5 * shiftSpeed)) canShiftAgain_ = true;
    if (changingGear) return;

    const bool reversing = carcontroller_->reverse, forwardGear = gearRatios[gear] > 0;
    if (gearRatios[gear] < 0 && clutchPosition == 0 && !reversing) {
        gear = first;
    } else if (gear == neutral && rpm > minRPM + 100) {
        throttle = 0;
        if (reversing) ShiftDown();
        else ShiftUp();
    } else if (gear == first && clutchPosition == 0 && reversing) {
        gear = neutral;
    } else if (rpm >= maxPowerRPM && Gripping()) {
        if (canShiftAgain_ && OnGround()) {
            throttle = 0;
            if (forwardGear) ShiftUp();
            else ShiftDown();
        }
        // This also happens when nothing was shifted, so in the air the wait begins anew in each step.
        canShiftAgain_ = false;
        shiftDelay_ = Time::Now();
    } else if (rpm <= shiftDownRPM && gear != first && gear != firstReverse && gear != neutral && canShiftAgain_ &&
               OnGround()) {
        throttle = 0;
        if (velo < 3) Shift(first);
        else if (forwardGear) ShiftDown();
        else ShiftUp();
        canShiftAgain_ = false;
        shiftDelay_ = Time::Now();
    }
}

}  // namespace game
