// Shifting, by hand and by itself.
#include <cmath>

#include "engine/core/time.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"

using namespace engine;

namespace game {

bool Drivetrain::MayShift(int target) const {
    return !ChangingGear && target >= 0 && target < int(gearRatios.size()) && (autoClutch || clutchPosition <= 0.5f);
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
    ChangingGear = true;
    lastShiftTime = Time::Now();
}

void Drivetrain::AdvanceShift() {
    const double shiftTime = (Time::Now() - lastShiftTime) / shiftSpeed;
    if (shiftTime >= 0.5) gear = neutral;
    if (!Time::Reached(lastShiftTime + shiftSpeed)) return;
    ChangingGear = false;
    gear = nextGear;
}

bool Drivetrain::Gripping() const { return clutch.locked && std::abs(slipRatio) / idealSlipRatio <= 0.5f; }

void Drivetrain::ChooseGear() {
    autoClutch = true;
    if (!CanShiftAgain && Time::Reached(ShiftDelay + 1.5 * shiftSpeed)) CanShiftAgain = true;
    if (ChangingGear) return;

    const bool reversing = carcontroller->reverse, forwardGear = gearRatios[gear] > 0;
    if (gearRatios[gear] < 0 && clutchPosition == 0 && !reversing) {
        gear = first;
    } else if (gear == neutral && rpm > minRPM + 100) {
        throttle = 0;
        if (reversing) ShiftDown();
        else ShiftUp();
    } else if (gear == first && clutchPosition == 0 && reversing) {
        gear = neutral;
    } else if (rpm >= maxPowerRPM && Gripping()) {
        if (CanShiftAgain && OnGround()) {
            throttle = 0;
            if (forwardGear) ShiftUp();
            else ShiftDown();
        }
        // Also when nothing was shifted: in the air the wait begins anew in each step.
        CanShiftAgain = false;
        ShiftDelay = Time::Now();
    } else if (rpm <= shiftDownRPM && gear != first && gear != firstReverse && gear != neutral && CanShiftAgain &&
               OnGround()) {
        throttle = 0;
        if (velo < 3) Shift(first);
        else if (forwardGear) ShiftDown();
        else ShiftUp();
        CanShiftAgain = false;
        ShiftDelay = Time::Now();
    }
}

}  // namespace game
