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
    _toeSign = toeSign;
    _breakLoad = std::max(breakLoad, 0.01f);
    _onBreak = std::move(onBreak);
    _phase = Random::Shared().Range(0.f, kTurn);
}

void LinkRodWheelFlail::OnLateUpdate() {
    _phase += Time::Delta() * (std::min(Spin(), 25.f) + 6);
    const float worn = Clamp01(_load / _breakLoad), swing = 28 * worn + 6;  // degrees
    Show({{std::cos(0.8f * _phase) * swing * 0.5f, (18 * worn + 8) * _toeSign, std::sin(_phase) * swing},
          0.02f * std::sin(_phase) * worn});

    _load += (Spin() * 0.05f + 0.4f) * Time::Delta();
    if (_load < _breakLoad) return;
    const auto onBreak = std::move(_onBreak);
    DestroyNow(this);
    if (onBreak) onBreak();
}

void LinkRodWheelFlail::Describe(Type<LinkRodWheelFlail>& t) { t.Name("LinkRodWheelFlail").Base<TyreMover>(); }

void LinkRodBindJudder::Init(Body& axle, Body& chassis, Vec3 corner) {
    _axle = &axle;
    _chassis = &chassis;
    _corner = corner;
    _phase = Random::Shared().Range(0.f, kTurn);
}

void LinkRodBindJudder::OnPhysics() {
    constexpr float Resist = 9000, Jolt = 5000, MaxForce = 15000;  // N s/m; N
    constexpr float Deadband = 0.04f, FlickTravel = 0.3f;          // m/s
    constexpr float Chatter = 9;                                   // Hz
    if (!_axle || !_chassis) return;
    const Vec3 point = _axle->GetTransform().PointToWorld(_corner), up = _axle->GetTransform().Up();
    const float speed = Dot(up, _axle->VelocityAt(point) - _chassis->VelocityAt(point));
    if (std::abs(speed) < Deadband) return;

    _phase += Time::Delta() * Chatter * kTurn;
    const float a = std::sin(_phase), b = std::sin(1.7f * _phase + 1.1f);
    const float jolt = Clamp01(std::abs(speed) / FlickTravel) * (0.6f * a + 0.4f * b) * Jolt;
    const float force = std::clamp(jolt - speed * Resist * (0.45f * std::abs(a) + 0.55f), -MaxForce, MaxForce);
    _axle->AddForceAt(up * force, point);
    _chassis->AddForceAt(up * -force, point);
}

void LinkRodBindJudder::Describe(Type<LinkRodBindJudder>& t) { t.Name("LinkRodBindJudder").Base<Behaviour>(); }

}  // namespace game
