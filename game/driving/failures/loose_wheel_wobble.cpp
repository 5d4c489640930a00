#include "game/driving/failures/loose_wheel_wobble.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kStiffness = 34, kDamping = 4, kResponse = 3.5f, kMaxSway = 12, kIdleFlop = 4;  // degrees
static constexpr float kTeleport = 5;                                                                  // metres
static constexpr float kSteerFactor = 0.5f;

void LooseWheelWobble::Init(Wheel& wheel) {
    _wheel = &wheel;
    _hasPrev = false;
    if (_steerCaptured) return;
    _steerCaptured = true;
    _origSteer = wheel.maxSteeringAngle;
    wheel.maxSteeringAngle *= kSteerFactor;
}

void LooseWheelWobble::OnLateUpdate() {
    const float seconds = std::min(Time::Delta(), 0.05f);
    if (seconds <= 0 || !_wheel) return;
    Sway(seconds);

    const float spin = std::abs(_wheel->angularVelocity);
    _flopPhase += seconds * (std::min(spin, 25.f) * 0.4f + 2.5f);
    const float flop = Clamp01(spin * 0.125f + 0.15f) * std::sin(_flopPhase) * kIdleFlop;
    const float bob = std::min(spin / 9 + 0.3f, 1.f) * _wheel->radius * std::sin(0.82f * _flopPhase + 0.7f) * 0.075f;

    // Others turn the model too: the last offset goes before the new one comes.
    Transform& shown = GetTransform();
    const Quat offset = Quat::Euler({_sway.x + flop, 0.6f * flop, _sway.y});
    shown.SetLocalRotation(shown.LocalRotation() * Inverse(_lastOffset) * offset);
    _lastOffset = offset;

    const CarController* truck = _wheel->carController.Get();
    Vec3 moved = (truck ? truck->GetTransform().Up() : Vec3::Up()) * bob;
    if (const Transform* parent = shown.Parent()) moved = parent->VectorToLocal(moved);
    shown.SetLocalPosition(shown.LocalPosition() - _lastLocalOffset + moved);
    _lastLocalOffset = moved;
    _wheel->damageRaycastOffset = _wheel->ModelTransform() == &shown ? 0 : bob;
}

// A spring that the truck's accelerations swing.
void LooseWheelWobble::Sway(float seconds) {
    const Transform& mount = _wheel->GetTransform();
    const Vec3 position = mount.Position();
    Vec3 acceleration;
    if (_hasPrev && Distance(position, _prevPos) < kTeleport) {
        const Vec3 velocity = (position - _prevPos) * (1 / seconds);
        acceleration = (velocity - _prevVel) * (1 / seconds);
        _prevVel = velocity;
    } else {
        _prevVel = {};
    }
    _prevPos = position;
    _hasPrev = true;

    const Vec3 local = mount.DirectionToLocal(acceleration);
    const Vec2 push{std::clamp(local.y, -40.f, 40.f), std::clamp(local.z, -40.f, 40.f)};
    _swayVel += push * (kResponse * seconds);
    _swayVel -= (_sway * kStiffness + _swayVel * kDamping) * seconds;
    _sway += _swayVel * seconds;
    _sway = {std::clamp(_sway.x, -kMaxSway, kMaxSway), std::clamp(_sway.y, -kMaxSway, kMaxSway)};
}

void LooseWheelWobble::OnDestroy() {
    Transform& shown = GetTransform();
    shown.SetLocalRotation(shown.LocalRotation() * Inverse(_lastOffset));
    shown.SetLocalPosition(shown.LocalPosition() - _lastLocalOffset);
    if (!_wheel) return;
    _wheel->damageRaycastOffset = 0;
    if (_steerCaptured && !_wheel->broken) _wheel->maxSteeringAngle = _origSteer;
}

void LooseWheelWobble::Describe(Type<LooseWheelWobble>& t) { t.Name("LooseWheelWobble").Base<Behaviour>(); }

}  // namespace game
