#include "game/driving/failures/wheels/locked_wheel_components.h"

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void LockedWheelBendVisual::Init(Wheel& wheel, float sign) {
    Begin(wheel, TyrePose::BentHub);
    _sign = sign;
    _phase = Random::Shared().Range(0.f, 360 * kRadians);
}

void LockedWheelBendVisual::SetStage(int stage, bool sim) {
    constexpr float Stage0Camber = 12, Stage0Toe = 6, Stage1Camber = 22, Stage1Toe = 11, SimAngleScale = 1.2f;
    const float scale = sim ? SimAngleScale : 1;
    _targetCamber = (stage ? Stage1Camber : Stage0Camber) * scale;
    _targetToe = (stage ? Stage1Toe : Stage0Toe) * scale;
    _judder = stage ? 3.5f : 1.6f;
}

void LockedWheelBendVisual::OnLateUpdate() {
    constexpr float Settle = 4;
    const float share = 1 - std::exp(-Settle * Time::Delta());
    _camber = Lerp(_camber, _targetCamber, share);
    _toe = Lerp(_toe, _targetToe, share);
    _phase += Time::Delta() * (std::min(Spin(), 30.f) + 8);
    const float judder = std::sin(_phase) * _judder * std::min(Spin() / 6 + 0.25f, 1.f);
    Show({Vec3{0, _toe + judder, _camber + 0.5f * judder} * _sign});
}

void LockedWheelBendVisual::Describe(Type<LockedWheelBendVisual>& t) { t.Name("LockedWheelBendVisual").Base<TyreMover>(); }

void SeizedWheelHinge::Init(Wheel& wheel, float yaw, float breakLoad, std::function<void()> onBreak) {
    Begin(wheel, TyrePose::Seized);
    _yaw = yaw;
    _breakLoad = std::max(breakLoad, 0.01f);
    _onBreak = std::move(onBreak);
}

void SeizedWheelHinge::OnLateUpdate() {
    constexpr float MaxSway = 20, FlopAmp = 7;         // degrees
    constexpr float KickGate = 25, LoadScale = 0.25f;  // m/s² that it takes without harm
    const float seconds = std::min(Time::Delta(), 0.05f);
    if (seconds <= 0 || !_wheel) return;
    const Transform& mount = _wheel->GetTransform();
    _sway.Step(mount, seconds);
    if (Length(_sway.angles) > MaxSway) _sway.angles = Normalise(_sway.angles) * MaxSway;

    const float speed = Length(_sway.velocity);
    _spin =
        std::fmod(_spin + seconds * Dot(_sway.velocity, mount.Forward()) / std::max(_wheel->radius, 0.1f) / kRadians, 360.f);
    _flopPhase += seconds * (std::min(speed * 1.5f, 18.f) + 5);
    const float flop = std::sin(_flopPhase) * FlopAmp * std::min(speed / 6, 1.f);
    Show({{flop + _sway.angles.x + _spin, _yaw + 0.6f * flop + _sway.angles.y, 0}});

    _load += seconds * std::max(Length(_sway.acceleration) - KickGate, 0.f) * LoadScale;
    if (_load < _breakLoad) return;
    const auto onBreak = std::move(_onBreak);
    DestroyNow(this);
    if (onBreak) onBreak();
}

void SeizedWheelHinge::Describe(Type<SeizedWheelHinge>& t) { t.Name("SeizedWheelHinge").Base<TyreMover>(); }

}  // namespace game
