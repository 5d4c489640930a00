#include "game/driving/failures/power/driveshaft_components.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/runs_out.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float BuzzAmplitude = 2.5f, BlipDuration = 0.25f, ClunkKickSpin = 0.35f;  // degrees, seconds, rad/s
static constexpr Vec3 kDown{0, -1, 0};

static void SparksUnderThrottle(const TruckRoot& car, Vec3 point, float spread, float intensity) {
    const float throttle = car.drivetrain ? Clamp01(std::abs(car.drivetrain->throttle)) : 1;
    if (throttle > 0.08f) ScrapeFX::Sparks(point, kDown + spread * Random::Shared().InSphere(), intensity * throttle);
}

void DriveshaftShudder::Init(Transform& shaft, TruckRoot& car, int axle) {
    shaft_ = &shaft;
    car_ = &car;
    axle_ = axle;
    baseRot_ = shownRot_ = shaft.LocalRotation();
    clunkTimer_ = Random::Shared().Range(0.4f, 1.f);
}

void DriveshaftShudder::OnUpdate() {
    if (!car_) return;
    if (RunsOut(sparkTimer_, 0.35f, 0.75f)) SparksUnderThrottle(*car_, GetTransform().Position(), 0.25f, 0.4f);
    if (RunsOut(clunkTimer_, 0.5f, 1.3f)) Clunk();
    blipTimer_ -= Time::Delta();
    SetCut(blipTimer_ > 0);
}

void DriveshaftShudder::OnLateUpdate() {
    const double now = Time::Now();
    Buzz(Quat::Euler(Vec3{float(std::sin(55 * now)), 0, float(std::cos(47 * now))} * BuzzAmplitude));
}

// If the truck has turned the shaft since the last frame, it now shakes about the new direction.
void DriveshaftShudder::Buzz(Quat wobble) {
    if (!shaft_) return;
    if (shaft_->LocalRotation() != shownRot_) baseRot_ = shaft_->LocalRotation();
    shaft_->SetLocalRotation(baseRot_ * wobble);
    shownRot_ = shaft_->LocalRotation();
}

void DriveshaftShudder::Clunk() {
    blipTimer_ = BlipDuration;
    SoundManager::PlayRandomMetalHitSmall(GetTransform().Position());
    ScrapeFX::Sparks(GetTransform().Position(), kDown, 0.8f);
    if (Body* axle = (axle_ ? car_->back : car_->front).Get())
        axle->AddTorque(car_->GetTransform().Forward() * (kickSign_ * ClunkKickSpin), Push::Velocity);
    kickSign_ = -kickSign_;
}

void DriveshaftShudder::SetCut(bool on) const {
    if (car_ && car_->drivetrain) car_->drivetrain->CutDrive(axle_, DriveCut::Shudder, on);
}

void DriveshaftShudder::OnDestroy() {
    SetCut(false);
    Buzz({});
}

void DriveshaftShudder::Describe(Type<DriveshaftShudder>& t) { t.Name("DriveshaftShudder").Base<Behaviour>(); }

void DriveshaftGrind::OnUpdate() {
    if (!car_ || !RunsOut(sparkTimer_, 0.15f, 0.3f)) return;
    const float speed = car_->back ? Length(car_->back->Velocity()) : 0;
    SparksUnderThrottle(*car_, GetTransform().Position(), 0.3f, 0.35f + 0.55f * Clamp01(speed / 12));
}

void DriveshaftGrind::Describe(Type<DriveshaftGrind>& t) { t.Name("DriveshaftGrind").Base<Behaviour>(); }

}  // namespace game
