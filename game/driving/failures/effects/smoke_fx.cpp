#include "game/driving/failures/effects/smoke_fx.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/failures/failure_module.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

float RevShare(const Drivetrain& drive) { return Ramp(drive.rpm, 0, std::max(drive.maxRPM, 0.f)); }

void MechanicalSmokeFx::Init(MechanicalSmokeMode mode, CarController& car, Wheel* wheel, int severity) {
    _mode = mode;
    _car = &car;
    _wheel = wheel;
    SetSeverity(severity);
    const bool brake = mode == MechanicalSmokeMode::Brake;
    _smoke = Plume(brake ? "BrakeSmoke" : "DifferentialSmoke", GetTransform(), brake ? 0.55f : 0.85f);
}

void MechanicalSmokeFx::Burst(int count) const {
    if (_smoke.System()) _smoke.System()->Emit(std::max(count, 1));
}

void MechanicalSmokeFx::OnUpdate() {
    if (!_car) return;
    const bool brake = _mode == MechanicalSmokeMode::Brake;
    const float level = brake ? Braking() : Load();
    if (!brake) ThrowSparks(level);
    const float rate = level > 0.05f ? level * (_severity ? 4.4f : 2.4f) + 0.6f : 0;
    _smoke.Set(rate, brake ? level * (_severity ? 0.65f : 0.35f) + 0.45f : level * 0.7f + 0.8f);
}

float MechanicalSmokeFx::Braking() const {
    if (!_wheel) return 0;
    const float pedal = Clamp01(std::max(_car->pedals.braking, _wheel->brake + _wheel->handbrake));
    return pedal * Ramp(std::abs(_wheel->angularVelocity) * std::max(_wheel->radius, 0.1f), 1.5f, 8);
}

float MechanicalSmokeFx::Load() const {
    const Drivetrain* drive = _car->drivetrain.Get();
    return drive ? std::max(Clamp01(std::abs(drive->throttle)), Ramp(RevShare(*drive), 0.4f, 0.9f)) : 0;
}

void MechanicalSmokeFx::ThrowSparks(float load) {
    _sparkCooldown -= Time::Delta();
    if (load <= 0.12f || _sparkCooldown > 0) return;
    _sparkCooldown = 0.7f - load * (_severity ? 0.63f : 0.58f);
    ScrapeFX::Sparks(GetTransform().Position(), Random::Shared().InSphere() * 0.35f - GetTransform().Up(),
                     load * (_severity ? 0.49f : 0.3f) + 0.06f);
}

void MechanicalSmokeFx::Describe(Type<MechanicalSmokeFx>& t) { t.Name("MechanicalSmokeFx").Base<Behaviour>(); }

void RadiatorSteamFx::Init(Drivetrain* drive, int severity) {
    _drive = drive;
    SetSeverity(severity);
    _steam = Plume("WhiteCoolantSteam", GetTransform(), 0.7f);
    if (!_steam.System()) return;
    ParticleSettings& settings = _steam.System()->Settings();
    settings.colour = {{0.78f, 0.84f, 0.88f, 0.5f}, {1, 1, 1, 0.82f}};
    settings.gravity = -0.04f;
    settings.colourOverLife.colours.clear();  // it stays white, but thins out as smoke does
}

void RadiatorSteamFx::OnUpdate() {
    const float base = _severity >= 2 ? 1 : _severity ? 0.72f : 0.45f;
    const float level = base * (0.65f + 0.35f * Ramp(_drive ? RevShare(*_drive) : 0.5f, 0.25f, 0.95f));
    _steam.Set(level * 5.3f + 1.2f, level * 0.8f + 0.55f, level * 0.45f + 0.45f);
}

void RadiatorSteamFx::Describe(Type<RadiatorSteamFx>& t) { t.Name("RadiatorSteamFx").Base<Behaviour>(); }

}  // namespace game
