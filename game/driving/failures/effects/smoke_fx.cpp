#include "game/driving/failures/effects/smoke_fx.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/failures/failure_module.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

float RevShare(const Drivetrain& drive) { return Ramp(drive.rpm, 0, std::max(drive.maxRPM, 0.f)); }

void MechanicalSmokeFx::Init(MechanicalSmokeMode mode, TruckRoot& car, Wheel* wheel, int severity) {
    mode_ = mode;
    car_ = &car;
    wheel_ = wheel;
    SetSeverity(severity);
    const bool brake = mode == MechanicalSmokeMode::Brake;
    smoke_ = Plume(brake ? "BrakeSmoke" : "DifferentialSmoke", GetTransform(), brake ? 0.55f : 0.85f);
}

void MechanicalSmokeFx::Burst(int count) const {
    if (smoke_.System()) smoke_.System()->Emit(std::max(count, 1));
}

void MechanicalSmokeFx::OnUpdate() {
    if (!car_) return;
    const bool brake = mode_ == MechanicalSmokeMode::Brake;
    const float level = brake ? Braking() : Load();
    if (!brake) ThrowSparks(level);
    const float rate = level > 0.05f ? level * (severity_ ? 4.4f : 2.4f) + 0.6f : 0;
    smoke_.Set(rate, brake ? level * (severity_ ? 0.65f : 0.35f) + 0.45f : level * 0.7f + 0.8f);
}

float MechanicalSmokeFx::Braking() const {
    if (!wheel_) return 0;
    const float pedal = Clamp01(std::max(car_->pedals.braking, wheel_->brake + wheel_->handbrake));
    return pedal * Ramp(std::abs(wheel_->angularVelocity) * std::max(wheel_->radius, 0.1f), 1.5f, 8);
}

float MechanicalSmokeFx::Load() const {
    const Drivetrain* drive = car_->drivetrain.Get();
    return drive ? std::max(Clamp01(std::abs(drive->throttle)), Ramp(RevShare(*drive), 0.4f, 0.9f)) : 0;
}

void MechanicalSmokeFx::ThrowSparks(float load) {
    sparkCooldown_ -= Time::Delta();
    if (load <= 0.12f || sparkCooldown_ > 0) return;
    sparkCooldown_ = 0.7f - load * (severity_ ? 0.63f : 0.58f);
    ScrapeFX::Sparks(GetTransform().Position(), Random::Shared().InSphere() * 0.35f - GetTransform().Up(),
                     load * (severity_ ? 0.49f : 0.3f) + 0.06f);
}

void MechanicalSmokeFx::Describe(Type<MechanicalSmokeFx>& t) { t.Name("MechanicalSmokeFx").Base<Behaviour>(); }

void RadiatorSteamFx::Init(Drivetrain* drive, int severity) {
    drive_ = drive;
    SetSeverity(severity);
    steam_ = Plume("WhiteCoolantSteam", GetTransform(), 0.7f);
    if (!steam_.System()) return;
    ParticleSettings& settings = steam_.System()->Settings();
    settings.colour = {{0.78f, 0.84f, 0.88f, 0.5f}, {1, 1, 1, 0.82f}};
    settings.gravity = -0.04f;
    settings.colourOverLife.colours.clear();  // it stays white, but thins out as smoke does
}

void RadiatorSteamFx::OnUpdate() {
    const float base = severity_ >= 2 ? 1 : severity_ ? 0.72f : 0.45f;
    const float level = base * (0.65f + 0.35f * Ramp(drive_ ? RevShare(*drive_) : 0.5f, 0.25f, 0.95f));
    steam_.Set(level * 5.3f + 1.2f, level * 0.8f + 0.55f, level * 0.45f + 0.45f);
}

void RadiatorSteamFx::Describe(Type<RadiatorSteamFx>& t) { t.Name("RadiatorSteamFx").Base<Behaviour>(); }

}  // namespace game
