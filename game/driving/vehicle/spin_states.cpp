// Spinning on the spot at full lock, and the push that turns a truck off its side.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/cameras/camera_pivot.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void CarController::RightItself() {
    const bool onItsRight = zAngle >= 60 && zAngle <= 140, onItsLeft = zAngle >= 230 && zAngle <= 295;
    const bool turning = absAngularVelocityY > TrickSettings::Instance().lastResultAngularVelocityActivate;
    isLastResort = turning && (onItsRight || onItsLeft);
    drivetrain->powerMultiplier = (isLastResort ? 2 : 1) * drivetrain->powerMultiplierOrg + drivetrain->launchBoost;
    if (!isLastResort) return;
    isCyclone = false;
    FollowSpin(true);
    const float push = 3000 * std::clamp(absAngularVelocityY, 0.f, 3.f);
    front->AddOwnTorque({0, 0, onItsRight ? -2 * push : 2 * push});
}

void CarController::WatchFullLock() {
    const bool atStop = absSteerInput == 1;
    if (atStop && !enteredFullLock_) fullLock_ = Time::Now();
    enteredFullLock_ = atStop;
    const bool forLong = Time::Now() - fullLock_ >= 4;
    allWheels[2]->fullLock = allWheels[3]->fullLock = forLong;
}

void CarController::DetectDonut() {
    const double now = Time::Now();
    if (!enteredFullLock_ || now - fullLock_ <= 2 || now - trickController->allWheelsLastAirTime <= 2) return EndSpin();
    if (lastAngle_ == 0) lastAngle_ = yAngle;
    totalAngle_ += DeltaAngle(yAngle, lastAngle_);
    lastAngle_ = yAngle;
    isCyclone =
        std::abs(totalAngle_) >= 180 && absAngularVelocityY > TrickSettings::Instance().cycloneAngularVelocityActivate;
    if (isCyclone) isLastResort = false;
    if (engine) engine->rpmMultiplier = isCyclone ? 2 : 1;
    FollowSpin(isCyclone);
}

void CarController::EndSpin() {
    if (engine && (isDonut || isCyclone || isLastResort)) engine->rpmMultiplier = 1;
    isDonut = isCyclone = isLastResort = false;
    totalAngle_ = 0;
    FollowSpin(false);
}

// The camera does not go round with a truck that spins.
void CarController::FollowSpin(bool spinning) const {
    if (!player || isRemoteProxy) return;
    const CameraPivot* const pivot = spinning && truckBody ? truckBody->donutPivot.Get() : nullptr;
    Generator::Cameras::SetFollow(spinning, pivot ? pivot->GetTransform() : GetTransform(), 0);
}

}  // namespace game
