#include "game/driving/failures/power/driveshaft_components.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/runs_out.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float BuzzAmplitude = 2.5f, BlipDuration = 0.25f, ClunkKickSpin = 0.35f;  // degrees, seconds, rad/s
static constexpr Vec3 kDown{0, -1, 0};

static void SparksUnderThrottle(const CarController& car, Vec3 point, float spread, float intensity) {
    const float throttle = car.drivetrain ? Clamp01(std::abs(car.drivetrain->throttle)) : 1;
    if (throttle > 0.08f) ScrapeFX::Sparks(point, kDown + spread * Random::Shared().InSphere(), intensity * throttle);
}

void DriveshaftShudder::Init(Transform& shaft, CarController& car, int axle) {
    _shaft = &shaft;
    _car = &car;
    _axle = axle;
    _baseRot = _shownRot = shaft.LocalRotation();
    _clunkTimer = Random::Shared().Range(0.4f, 1.f);
}

void DriveshaftShudder::OnUpdate() {
    if (!_car) return;
    if (RunsOut(_sparkTimer, 0.35f, 0.75f)) SparksUnderThrottle(*_car, GetTransform().Position(), 0.25f, 0.4f);
    if (RunsOut(_clunkTimer, 0.5f, 1.3f)) Clunk();
    _blipTimer -= Time::Delta();
    SetCut(_blipTimer > 0);
}

void DriveshaftShudder::OnLateUpdate() {
    const double now = Time::Now();
    Buzz(Quat::Euler(Vec3{float(std::sin(55 * now)), 0, float(std::cos(47 * now))} * BuzzAmplitude));
}

// The truck may have aimed the shaft anew since the last frame: then that is where it rests.
void DriveshaftShudder::Buzz(Quat wobble) {
    if (!_shaft) return;
    if (_shaft->LocalRotation() != _shownRot) _baseRot = _shaft->LocalRotation();
    _shaft->SetLocalRotation(_baseRot * wobble);
    _shownRot = _shaft->LocalRotation();
}

void DriveshaftShudder::Clunk() {
    _blipTimer = BlipDuration;
    SoundManager::PlayRandomMetalHitSmall(GetTransform().Position());
    ScrapeFX::Sparks(GetTransform().Position(), kDown, 0.8f);
    if (Body* axle = (_axle ? _car->back : _car->front).Get())
        axle->AddTorque(_car->GetTransform().Forward() * (_kickSign * ClunkKickSpin), Push::Velocity);
    _kickSign = -_kickSign;
}

void DriveshaftShudder::SetCut(bool on) const {
    if (_car && _car->drivetrain) _car->drivetrain->CutDrive(_axle, DriveCut::Shudder, on);
}

void DriveshaftShudder::OnDestroy() {
    SetCut(false);
    Buzz({});
}

void DriveshaftShudder::Describe(Type<DriveshaftShudder>& t) { t.Name("DriveshaftShudder").Base<Behaviour>(); }

void DriveshaftGrind::OnUpdate() {
    if (!_car || !RunsOut(_sparkTimer, 0.15f, 0.3f)) return;
    const float speed = _car->back ? Length(_car->back->Velocity()) : 0;
    SparksUnderThrottle(*_car, GetTransform().Position(), 0.3f, 0.35f + 0.55f * Clamp01(speed / 12));
}

void DriveshaftGrind::Describe(Type<DriveshaftGrind>& t) { t.Name("DriveshaftGrind").Base<Behaviour>(); }

}  // namespace game
