#include "game/driving/failures/wheels/locked_wheel_components.h"

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void LockedWheelBendVisual::Init(Wheel& wheel, float sign) {
    Begin(wheel, TyrePose::BentHub);
    sign_ = sign;
    phase_ = Random::Shared().Range(0.f, 360 * kRadians);
}

void LockedWheelBendVisual::SetStage(int stage, bool sim) {
    constexpr float Stage0Camber = 12, Stage0Toe = 6, Stage1Camber = 22, Stage1Toe = 11, SimAngleScale = 1.2f;
    const float scale = sim ? SimAngleScale : 1;
    targetCamber_ = (stage ? Stage1Camber : Stage0Camber) * scale;
    targetToe_ = (stage ? Stage1Toe : Stage0Toe) * scale;
    judder_ = stage ? 3.5f : 1.6f;
}

void LockedWheelBendVisual::OnLateUpdate() {
    constexpr float Settle = 4;
    const float share = 1 - std::exp(-Settle * Time::Delta());
    camber_ = Lerp(camber_, targetCamber_, share);
    toe_ = Lerp(toe_, targetToe_, share);
    phase_ += Time::Delta() * (std::min(Spin(), 30.f) + 8);
    const float judder = std::sin(phase_) * judder_ * std::min(Spin() / 6 + 0.25f, 1.f);
    Show({Vec3{0, toe_ + judder, camber_ + 0.5f * judder} * sign_});
}

void LockedWheelBendVisual::Describe(Type<LockedWheelBendVisual>& t) { t.Name("LockedWheelBendVisual").Base<TyreMover>(); }

void SeizedWheelHinge::Init(Wheel& wheel, float yaw, float breakLoad, std::function<void()> onBreak) {
    Begin(wheel, TyrePose::Seized);
    yaw_ = yaw;
    breakLoad_ = std::max(breakLoad, 0.01f);
    onBreak_ = std::move(onBreak);
}

void SeizedWheelHinge::OnLateUpdate() {
    constexpr float MaxSway = 20, FlopAmp = 7;         // degrees
    constexpr float KickGate = 25, LoadScale = 0.25f;  // m/s² that it takes without harm
    const float seconds = std::min(Time::Delta(), 0.05f);
    if (seconds <= 0 || !wheel_) return;
    const Transform& mount = wheel_->GetTransform();
    sway_.Step(mount, seconds);
    if (Length(sway_.angles) > MaxSway) sway_.angles = Normalise(sway_.angles) * MaxSway;

    const float speed = Length(sway_.velocity);
    spin_ =
        std::fmod(spin_ + seconds * Dot(sway_.velocity, mount.Forward()) / std::max(wheel_->radius, 0.1f) / kRadians, 360.f);
    flopPhase_ += seconds * (std::min(speed * 1.5f, 18.f) + 5);
    const float flop = std::sin(flopPhase_) * FlopAmp * std::min(speed / 6, 1.f);
    Show({{flop + sway_.angles.x + spin_, yaw_ + 0.6f * flop + sway_.angles.y, 0}});

    load_ += seconds * std::max(Length(sway_.acceleration) - KickGate, 0.f) * LoadScale;
    if (load_ < breakLoad_) return;
    const auto onBreak = std::move(onBreak_);
    DestroyNow(this);
    if (onBreak) onBreak();
}

void SeizedWheelHinge::Describe(Type<SeizedWheelHinge>& t) { t.Name("SeizedWheelHinge").Base<TyreMover>(); }

}  // namespace game
