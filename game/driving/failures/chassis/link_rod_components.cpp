#include "game/driving/failures/chassis/link_rod_components.h"

#include <numbers>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float kTurn = 2 * std::numbers::pi_v<float>;

void LinkRodBend::OnLateUpdate() {
    GetTransform().SetLocalRotation(GetTransform().LocalRotation() * Quat::Euler({8, 0, 4}));
}

void LinkRodBend::Describe(Type<LinkRodBend>& t) { t.Name("LinkRodBend").Base<Behaviour>(); }

void LinkRodWheelFlail::Init(Wheel& wheel, float toeSign, float breakLoad, std::function<void()> onBreak) {
    Begin(wheel, TyrePose::Flapping);
    toeSign_ = toeSign;
    breakLoad_ = std::max(breakLoad, 0.01f);
    onBreak_ = std::move(onBreak);
    phase_ = Random::Shared().Range(0.f, kTurn);
}

void LinkRodWheelFlail::OnLateUpdate() {
    phase_ += Time::Delta() * (std::min(Spin(), 25.f) + 6);
    const float worn = Clamp01(load_ / breakLoad_), swing = 28 * worn + 6;  // degrees
    Show({{std::cos(0.8f * phase_) * swing * 0.5f, (18 * worn + 8) * toeSign_, std::sin(phase_) * swing},
          0.02f * std::sin(phase_) * worn});

    load_ += (Spin() * 0.05f + 0.4f) * Time::Delta();
    if (load_ < breakLoad_) return;
    const auto onBreak = std::move(onBreak_);
    DestroyNow(this);
    if (onBreak) onBreak();
}

void LinkRodWheelFlail::Describe(Type<LinkRodWheelFlail>& t) { t.Name("LinkRodWheelFlail").Base<TyreMover>(); }

void LinkRodBindJudder::Init(Body& axle, Body& chassis, Vec3 corner) {
    axle_ = &axle;
    chassis_ = &chassis;
    corner_ = corner;
    phase_ = Random::Shared().Range(0.f, kTurn);
}

void LinkRodBindJudder::OnPhysics() {
    constexpr float Resist = 9000, Jolt = 5000, MaxForce = 15000;  // N s/m; N
    constexpr float Deadband = 0.04f, FlickTravel = 0.3f;          // m/s
    constexpr float Chatter = 9;                                   // Hz
    if (!axle_ || !chassis_) return;
    const Vec3 point = axle_->GetTransform().PointToWorld(corner_), up = axle_->GetTransform().Up();
    const float speed = Dot(up, axle_->VelocityAt(point) - chassis_->VelocityAt(point));
    if (std::abs(speed) < Deadband) return;

    phase_ += Time::Delta() * Chatter * kTurn;
    const float a = std::sin(phase_), b = std::sin(1.7f * phase_ + 1.1f);
    const float jolt = Clamp01(std::abs(speed) / FlickTravel) * (0.6f * a + 0.4f * b) * Jolt;
    const float force = std::clamp(jolt - speed * Resist * (0.45f * std::abs(a) + 0.55f), -MaxForce, MaxForce);
    axle_->AddForceAt(up * force, point);
    chassis_->AddForceAt(up * -force, point);
}

void LinkRodBindJudder::Describe(Type<LinkRodBindJudder>& t) { t.Name("LinkRodBindJudder").Base<Behaviour>(); }

}  // namespace game
