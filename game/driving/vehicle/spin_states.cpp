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
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/spin_states.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void SpinStates::RightItself() {
    const bool onItsRight = truck_.zAngle >= 60 && truck_.zAngle <= 140,
               onItsLeft = truck_.zAngle >= 230 && truck_.zAngle <= 295;
    const bool turning = truck_.absAngularVelocityY > TrickSettings::Instance().lastResultAngularVelocityActivate;
    truck_.isLastResort = turning && (onItsRight || onItsLeft);
    truck_.drivetrain->powerMultiplier =
        (truck_.isLastResort ? 2 : 1) * truck_.drivetrain->powerMultiplierOrg + truck_.drivetrain->launchBoost;
    if (!truck_.isLastResort) return;
    truck_.isCyclone = false;
    FollowSpin(true);
    const float push = 3000 * std::clamp(truck_.absAngularVelocityY, 0.f, 3.f);
    truck_.front->AddOwnTorque({0, 0, onItsRight ? -2 * push : 2 * push});
}

void SpinStates::WatchFullLock() {
    const bool atStop = truck_.absSteerInput == 1;
    if (atStop && !enteredFullLock_) fullLock_ = Time::Now();
    enteredFullLock_ = atStop;
    const bool forLong = Time::Now() - fullLock_ >= 4;
    truck_.allWheels[2]->fullLock = truck_.allWheels[3]->fullLock = forLong;
}

void SpinStates::DetectDonut() {
    const double now = Time::Now();
    if (!enteredFullLock_ || now - fullLock_ <= 2 || now - truck_.trickController->allWheelsLastAirTime <= 2)
        return EndSpin();
    if (lastAngle_ == 0) lastAngle_ = truck_.yAngle;
    totalAngle_ += DeltaAngle(truck_.yAngle, lastAngle_);
    lastAngle_ = truck_.yAngle;
    truck_.isCyclone = std::abs(totalAngle_) >= 180 &&
                       truck_.absAngularVelocityY > TrickSettings::Instance().cycloneAngularVelocityActivate;
    if (truck_.isCyclone) truck_.isLastResort = false;
    if (truck_.engine) truck_.engine->rpmMultiplier = truck_.isCyclone ? 2 : 1;
    FollowSpin(truck_.isCyclone);
}

void SpinStates::EndSpin() {
    // If the truck lies on its side, the next physics step ends this state. A truck that rolls over in the air is not on its
    // side yet.
    if (truck_.isLastResort && Since(truck_.trickController->allWheelsLastAirTime, 0.6f)) return;
    if (truck_.engine && (truck_.isDonut || truck_.isCyclone || truck_.isLastResort)) truck_.engine->rpmMultiplier = 1;
    truck_.isDonut = truck_.isCyclone = truck_.isLastResort = false;
    totalAngle_ = 0;
    FollowSpin(false);
}

// Cameras behind a truck don't turn with it while it spins, whether its driver or somebody else looks through them.
void SpinStates::FollowSpin(bool spinning) const {
    constexpr float kWatchersBlend = 0.85f;  // seconds: they don't know what the driver is about to do
    if (!truck_.player) return;
    const CameraPivot* const pivot = spinning && truck_.truckBody ? truck_.truckBody->donutPivot.Get() : nullptr;
    Generator::Cameras::SetFollow(truck_, spinning, pivot ? pivot->GetTransform() : truck_.GetTransform(),
                                  truck_.isRemoteProxy ? kWatchersBlend : 0);
}

}  // namespace game
