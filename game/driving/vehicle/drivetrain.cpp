#include "game/driving/vehicle/drivetrain.h"

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/input/input_base.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {

static constexpr float kSpeedToRpm = 9.549296f, kRpmToSpeed = 0.10471976f;
static constexpr float ClutchOutLimiterDropRPM = 1200;

// ---- Set-up

void Drivetrain::Initialise(Body& rigidBody) {
    clutch = {};
    carcontroller = Get<CarController>();
    wheels = Get<Wheels>();
    body = &rigidBody;
    topSpeedOverdriveMultiplier = 1;
    overdriveHoldTime = overdriveStretch = 0;
    maxRPM = 12 * maxPower;
    SetTransmission();
    StartEngine();
    FindNeutral();
    mengageSpeed = engageSpeed;
    maxPowerEngineTorque = CalcEngineTorqueInt(1, maxPowerRPM);
    maxPowerNet = CalcEnginePower(maxPowerRPM, true, 1);
    const float steps = float(Time::FixedStep()) / 0.02f;
    thresholdLimit = 0.005f * steps;
    rpmFactor = 1'000'000 / steps;
    CalcengineMaxTorque();
    if (clutchMaxTorque == 0) clutchMaxTorque = std::nearbyint(maxTorqueNet * 1.6f);
    clutch.maxPressure = clutchMaxTorque / (clutch.slidingFriction * clutch.area * clutch.radius);
    clutch.maxTorque = clutchMaxTorque;
    CalcIdleThrottle();
    DisengageClutch();
    ok = true;
}

void Drivetrain::StartEngine() { engineAngularVelo = 1.5f * minRPM * kRpmToSpeed; }

void Drivetrain::SetTransmission() {
    for (const Ref<Wheel>& wheel : wheels->allWheels) wheel->driveTorque = 0;
    poweredWheels = transmission == Transmissions::RWD   ? wheels->rearWheels
                    : transmission == Transmissions::FWD ? wheels->frontWheels
                                                         : wheels->allWheels;
    RecalculateDrivetrainFraction();
}

void Drivetrain::RecalculateDrivetrainFraction() {
    const auto enabled = std::ranges::count_if(poweredWheels, [](const auto& wheel) { return wheel && wheel->Enabled(); });
    drivetrainFraction = 1 / float(std::max<int64_t>(enabled, 1));
}

void Drivetrain::FindNeutral() {
    bool found = false;
    for (int i = 0; i < int(gearRatios.size()); i++)
        if (gearRatios[i] == 0) neutral = i, first = i + 1, firstReverse = i - 1, found = true;
    if (!found)
        Log::Error("Neutral gear (a gear with value 0). is missing in gearRatios array. Neutral gear is mandatory", this);
}

void Drivetrain::EnableTopSpeedOverdrive(float multiplier, float dwellSeconds, float windOutSeconds) {
    topSpeedOverdriveMultiplier = multiplier;
    topSpeedOverdriveDelay = dwellSeconds;
    topSpeedOverdriveSeconds = windOutSeconds;
    baseMaxRPM = maxRPM;
}

// ---- One physics step

void Drivetrain::OnPhysics() {
    if (ok && powerMultiplier != 0) Step(Time::Delta());
    if (DamageController* damage = carcontroller ? carcontroller->damageController.Get() : nullptr)
        damage->DriveSample(maxRPM > 0 ? Clamp01(rpm / maxRPM) : 0, allowClutch ? torque : 0);
}

void Drivetrain::Step(float seconds) {
    StretchTopSpeed(seconds);
    ratio = gearRatios[gear] * finalDriveRatio;
    idlethrottle = rpm <= minRPM + 500 ? (minRPM + 500 - rpm) / 500 * idlethrottleMinRPMDown : 0;
    currentPower = CalcEnginePower(rpm, true, powerMultiplier);
    // The engine turns the truck against itself: that lifts the nose under power.
    if (!carcontroller->inputController->isBase && allowClutch) body->AddOwnTorque({-3 * torque, 0, 0});
    engineInertia = Lerp(engineInertiaMax, engineInertiaMin, (rpm - minRPM) / (maxRPM - minRPM)) * powerMultiplier;
    velo = Length(body->Velocity());

    OperateClutch(seconds);
    if (ChangingGear) AdvanceShift();
    if (automatic) ChooseGear();

    const Differential differential = AverageWheels();
    FindEngineTorque();
    AdjustClutchThreshold(seconds);
    const float clutchSpeed = differential.meanSpeed * finalDriveRatio * gearRatios[gear];
    clutchDrag = clutch.GetDrag(engineAngularVelo, clutchSpeed, powerMultiplier);

    slipRatio = idealSlipRatio = 0;
    if (ratio == 0 || clutchPosition == 0) RunFree(differential, seconds);
    else Drive(differential, seconds);

    engineAngularVelo = std::clamp(engineAngularVelo, minRPM * kRpmToSpeed, std::max(maxRPM, minRPM) * kRpmToSpeed);
    rpm = engineAngularVelo * kSpeedToRpm;
    clutchPosition = clutch.clutch_position;
}

void Drivetrain::StretchTopSpeed(float seconds) {
    if (topSpeedOverdriveMultiplier <= 1 || topSpeedOverdriveSeconds <= 0) return;
    const bool forward = gear > neutral;
    if (forward && rpm >= 0.99f * baseMaxRPM && OnGround() && Gripping()) {
        overdriveHoldTime += seconds;
        if (overdriveHoldTime >= topSpeedOverdriveDelay)
            overdriveStretch = std::min(overdriveStretch + seconds / topSpeedOverdriveSeconds, 1.f);
    } else if (!forward || rpm < 0.8f * baseMaxRPM) {
        overdriveHoldTime = 0;
        overdriveStretch = std::max(overdriveStretch - 8 * seconds / topSpeedOverdriveSeconds, 0.f);
    }
    maxRPM = baseMaxRPM * (1 + (topSpeedOverdriveMultiplier - 1) * overdriveStretch);
}

// ---- Clutch

void Drivetrain::DisengageClutch() {
    clutchPosition = 0;
    if (allowClutch) clutch.clutch_position = 0;
}

void Drivetrain::SetAllowClutch(bool allow) {
    allowClutch = allow;
    if (allow) EngageClutch(Time::Delta());
    else clutch.clutch_position = 0;
}

void Drivetrain::OperateClutch(float seconds) {
    const bool wanted = (rpm > engageRPM || engaging) && autoClutch && clutchPosition != 1;
    if (wanted && carcontroller->handbrake == 0 && ratio != 0 && !ChangingGear) EngageClutch(seconds);
    else engaging = false;
    if (rpm <= disengageRPM && !engaging && autoClutch) DisengageClutch();
}

void Drivetrain::EngageClutch(float seconds) {
    if (!engaging) {
        const bool startingOff = gear == first || gear == firstReverse;
        clutchPosition = startingOff ? Clamp01(startEngage + (rpm - engageRPM) / maxRPM) : 0;
        mengageSpeed = startingOff ? engageSpeed : 0.25f * engageSpeed;
        engaging = true;
    } else if (rpm <= minRPM) {
        engaging = false;
    } else {
        clutchPosition = Clamp01(clutchPosition + seconds / mengageSpeed);
        engaging = clutchPosition != 1;
    }
    if (allowClutch) clutch.clutch_position = clutchPosition;
}

void Drivetrain::AdjustClutchThreshold(float seconds) {
    if (clutch.locked || clutchPosition == 0)
        clutchThreshold = clutchThreshold < thresholdLimit ? clutchThreshold + 0.1f * seconds : thresholdLimit;
    else clutchThreshold = std::clamp(rpm / rpmFactor * std::max(powerMultiplier, 1.f), 0.f, thresholdLimit);
    clutch.threshold = clutchThreshold;
}

// ---- Engine and wheels

void Drivetrain::FindEngineTorque() {
    // While the player holds the clutch for a launch, a limiter lets the engine swing below its rated speed.
    if (allowClutch) clutchOutLimiterCut = false;
    else if (rpm >= maxPowerRPM) clutchOutLimiterCut = true;
    else if (rpm <= maxPowerRPM - ClutchOutLimiterDropRPM) clutchOutLimiterCut = false;
    torque = clutchOutLimiterCut ? 0 : CalcEngineTorqueInt(powerMultiplier, rpm) * throttle * damagePowerScale;
    frictionTorque = CalcEngineFrictionTorque(powerMultiplier, rpm);
}

// Wheels on their bare rims don't count, as long as another one has a tyre.
Drivetrain::Differential Drivetrain::AverageWheels() {
    const auto tyres =
        std::ranges::count_if(poweredWheels, [](const auto& wheel) { return wheel->Enabled() && !wheel->rimRide; });
    _ignoreRims = tyres > 0;
    Differential differential{tyres > 0 ? 1 / float(tyres) : drivetrainFraction, 0};
    for (const Ref<Wheel>& wheel : poweredWheels)
        if (InDifferential(*wheel)) differential.meanSpeed += differential.share * wheel->angularVelocity;
    return differential;
}

void Drivetrain::Deliver(Wheel& wheel, float given, float inertia, float friction) const {
    const bool cut = DriveDisconnected(wheel);
    wheel.driveTorque = cut ? 0 : given * AxleScale(wheel) * WheelDamageScale(wheel);
    wheel.drivetrainInertia = cut ? 0 : inertia;
    wheel.driveFrictionTorque = cut ? 0 : friction;
}

// In neutral, or with the clutch open: engine and wheels turn on their own.
void Drivetrain::RunFree(const Differential& differential, float seconds) {
    if (autoClutch) DisengageClutch();
    ratio = 0;
    engineAngularVelo += (torque - frictionTorque) / engineInertia * seconds;
    for (const Ref<Wheel>& wheel : poweredWheels) {
        if (!wheel->Enabled()) continue;
        float locking = 0;
        if (InDifferential(*wheel)) {
            locking = differential.meanSpeed - wheel->angularVelocity;
            slipRatio += differential.share * wheel->slipRatio;
            idealSlipRatio += differential.share * wheel->idealSlipRatio;
        }
        Deliver(*wheel, locking, drivetrainInertia, 0);
    }
}

void Drivetrain::Drive(const Differential& differential, float seconds) {
    const bool startingOff = gear == first || gear == firstReverse;
    const float net = torque - frictionTorque - (startingOff ? 0.5f : 1) * clutchDrag;
    const float passed = clutch.locked ? torque : clutchDrag;
    const float inertia = clutch.locked ? engineInertia + drivetrainInertia : drivetrainInertia;
    engineAngularVelo += net / (clutch.locked ? inertia : engineInertia) * seconds;

    const float fastest = maxRPM * kRpmToSpeed / std::abs(ratio), f = drivetrainFraction;
    for (const Ref<Wheel>& wheel : poweredWheels) {
        if (!wheel->Enabled()) continue;
        float locking = 0;
        if (InDifferential(*wheel)) {
            if (wheel->angularVelocity * (ratio < 0 ? -1.f : 1.f) > fastest)
                wheel->angularVelocity = ratio < 0 ? -fastest : fastest;
            locking = differential.meanSpeed - wheel->angularVelocity;
            slipRatio += differential.share * wheel->slipRatio;
            idealSlipRatio += differential.share * wheel->idealSlipRatio;
        }
        Deliver(*wheel, locking + f * ratio * passed, f * inertia * ratio * ratio, f * std::abs(ratio) * frictionTorque);
    }
}

bool Drivetrain::OnGround() const {
    return std::ranges::any_of(poweredWheels, [](const auto& wheel) { return wheel->Enabled() && wheel->onGroundDown; });
}
bool Drivetrain::InDifferential(const Wheel& wheel) const { return wheel.Enabled() && !(_ignoreRims && wheel.rimRide); }
bool Drivetrain::DriveDisconnected(const Wheel& wheel) const {
    return (driveFrontCut() && wheel.isFront) || (driveRearCut() && wheel.isBack);
}
float Drivetrain::AxleScale(const Wheel& wheel) const {
    return wheel.isFront ? driveFrontScale : wheel.isBack ? driveRearScale : 1;
}

float Drivetrain::WheelDamageScale(const Wheel& wheel) const {
    const float scale = wheel.driveTorqueScale * wheel.damageDifferentialTorqueScale;
    // In reverse the engine does the braking, so weak brakes count as long as the truck still rolls ahead.
    const bool braking =
        gearRatios[gear] < 0 && Dot(carcontroller->back->Velocity(), carcontroller->GetTransform().Forward()) > 0.5f;
    return braking ? scale * wheel.damageBrakeTorqueScale : scale;
}

// ---- Types

void Describe(Type<Transmissions>& t) {
    t.Name("Drivetrain+Transmissions")
        .Value("RWD", Transmissions::RWD)
        .Value("FWD", Transmissions::FWD)
        .Value("AWD", Transmissions::AWD);
}
void Describe(Type<Engine>& t) {
    t.Name("Drivetrain+Engine").Value("Petrol", Engine::Petrol).Value("Diesel", Engine::Diesel);
}
void Describe(Type<Steering>& t) {
    t.Name("Drivetrain+Steering").Value("FWS", Steering::FWS).Value("IRS", Steering::IRS).Value("AWS", Steering::AWS);
}

void Drivetrain::Describe(Type<Drivetrain>& t) {
    t.Name("Drivetrain").Base<Behaviour>();
    t.Field("transmission", &Drivetrain::transmission);
    t.Field("engine", &Drivetrain::engine);
    t.Field("steering", &Drivetrain::steering);
    t.Field("gearRatios", &Drivetrain::gearRatios);
    t.Field("finalDriveRatio", &Drivetrain::finalDriveRatio);
    t.Field("maxPower", &Drivetrain::maxPower);
    t.Field("maxPowerRPM", &Drivetrain::maxPowerRPM);
    t.Field("minRPM", &Drivetrain::minRPM);
    t.Field("revLimiter", &Drivetrain::revLimiter);
    t.Field("engageRPM", &Drivetrain::engageRPM);
    t.Field("disengageRPM", &Drivetrain::disengageRPM);
    t.Field("engineInertiaMin", &Drivetrain::engineInertiaMin);
    t.Field("engineInertiaMax", &Drivetrain::engineInertiaMax);
    t.Field("drivetrainInertia", &Drivetrain::drivetrainInertia);
    t.Field("engineFrictionFactor", &Drivetrain::engineFrictionFactor);
    t.Field("automatic", &Drivetrain::automatic);
    t.Field("shiftDownRPM", &Drivetrain::shiftDownRPM);
    t.Field("shiftSpeed", &Drivetrain::shiftSpeed);
    t.Field("engageSpeed", &Drivetrain::engageSpeed);
    t.Field("startEngage", &Drivetrain::startEngage);
    t.Field("clutchMaxTorque", &Drivetrain::clutchMaxTorque);
}

}  // namespace game
