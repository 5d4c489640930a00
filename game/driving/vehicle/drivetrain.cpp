#include "game/driving/vehicle/drivetrain.h"

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/marks.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/input/input_base.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {

static constexpr float kSpeedToRpm = 9.549296f, kRpmToSpeed = 0.10471976f;
static constexpr float ClutchOutLimiterDropRPM = 1200;

// ---- Set-up

void Drivetrain::Initialise(Body& rigidBody) {
    clutch_ = {};
    carcontroller_ = Get<TruckRoot>();
    wheels_ = Get<Wheels>();
    body_ = &rigidBody;
    topSpeedOverdriveMultiplier_ = 1;
    overdriveHoldTime_ = overdriveStretch_ = 0;
    maxRPM = 12 * maxPower;
    SetTransmission();
    StartEngine();
    FindNeutral();
    mengageSpeed_ = engageSpeed;
    maxPowerEngineTorque_ = CalcEngineTorqueInt(1, maxPowerRPM);
    maxPowerNet = CalcEnginePower(maxPowerRPM, true, 1);
    const float steps = float(Time::FixedStep()) / 0.02f;
    thresholdLimit_ = 0.005f * clutchHold * steps;
    rpmFactor_ = 1'000'000 / clutchHold / steps;
    CalcengineMaxTorque();
    if (clutchMaxTorque == 0) clutchMaxTorque = std::nearbyint(maxTorqueNet * 1.6f);
    clutch_.maxPressure = clutchMaxTorque / (clutch_.slidingFriction * clutch_.area * clutch_.radius);
    clutch_.maxTorque = clutchMaxTorque;
    CalcIdleThrottle();
    DisengageClutch();
    ok = true;
}

void Drivetrain::StartEngine() { engineAngularVelo = 1.5f * minRPM * kRpmToSpeed; }

void Drivetrain::SetTransmission() {
    for (const Ref<Wheel>& wheel : wheels_->allWheels) wheel->driveTorque = 0;
    poweredWheels_ = transmission == Transmissions::RWD   ? wheels_->rearWheels
                     : transmission == Transmissions::FWD ? wheels_->frontWheels
                                                          : wheels_->allWheels;
    RecalculateDrivetrainFraction();
}

void Drivetrain::RecalculateDrivetrainFraction() {
    const auto enabled = std::ranges::count_if(poweredWheels_, [](const auto& wheel) { return wheel && wheel->Enabled(); });
    drivetrainFraction_ = 1 / float(std::max<int64_t>(enabled, 1));
}

void Drivetrain::FindNeutral() {
    bool found = false;
    for (int i = 0; i < int(gearRatios.size()); i++)
        if (gearRatios[i] == 0) neutral = i, first = i + 1, firstReverse = i - 1, found = true;
    if (!found)
        Log::Error("Neutral gear (a gear with value 0). is missing in gearRatios array. Neutral gear is mandatory", this);
}

void Drivetrain::EnableTopSpeedOverdrive(float multiplier, float dwellSeconds, float windOutSeconds) {
    topSpeedOverdriveMultiplier_ = multiplier;
    topSpeedOverdriveDelay_ = dwellSeconds;
    topSpeedOverdriveSeconds_ = windOutSeconds;
    baseMaxRPM_ = maxRPM;
}

// ---- One physics step

void Drivetrain::OnPhysics() {
    if (ok && powerMultiplier != 0) Step(Time::Delta());
    if (DamageController* damage = carcontroller_ ? carcontroller_->damageController.Get() : nullptr)
        damage->DriveSample(maxRPM > 0 ? Clamp01(rpm / maxRPM) : 0, allowClutch_ ? torque : 0);
}

void Drivetrain::Step(float seconds) {
    StretchTopSpeed(seconds);
    ratio = gearRatios[gear] * finalDriveRatio;
    idlethrottle = rpm <= minRPM + 500 ? (minRPM + 500 - rpm) / 500 * idlethrottleMinRPMDown_ : 0;
    currentPower = CalcEnginePower(rpm, true, powerMultiplier);
    // The engine's torque turns the truck the other way, which lifts the nose under power, unless it has fallen over.
    if (!carcontroller_->inputController->isBase && allowClutch_)
        body_->AddOwnTorque({-3 * torque * carcontroller_->cardynamics->footing, 0, 0});
    engineInertia_ = Lerp(engineInertiaMax, engineInertiaMin, (rpm - minRPM) / (maxRPM - minRPM)) * powerMultiplier;
    velo = Length(body_->Velocity());

    OperateClutch(seconds);
    if (changingGear) AdvanceShift();
    if (matchingLeft_ > 0) MatchEngine(seconds);
    if (automatic) ChooseGear();

    const Differential differential = AverageWheels();
    FindEngineTorque();
    AdjustClutchThreshold(seconds);
    const float clutchSpeed = differential.meanSpeed * finalDriveRatio * gearRatios[gear];
    clutchDrag = clutch_.GetDrag(engineAngularVelo, clutchSpeed, powerMultiplier);

    slipRatio = idealSlipRatio = 0;
    if (ratio == 0 || clutchPosition == 0) RunFree(differential, seconds);
    else Drive(differential, seconds);

    engineAngularVelo = std::clamp(engineAngularVelo, minRPM * kRpmToSpeed, std::max(maxRPM, minRPM) * kRpmToSpeed);
    rpm = engineAngularVelo * kSpeedToRpm;
    clutchPosition = clutch_.clutchPosition;
}

void Drivetrain::StretchTopSpeed(float seconds) {
    if (topSpeedOverdriveMultiplier_ <= 1 || topSpeedOverdriveSeconds_ <= 0) return;
    const bool forward = gear > neutral;
    if (forward && rpm >= 0.99f * baseMaxRPM_ && OnGround() && Gripping()) {
        overdriveHoldTime_ += seconds;
        if (overdriveHoldTime_ >= topSpeedOverdriveDelay_)
            overdriveStretch_ = std::min(overdriveStretch_ + seconds / topSpeedOverdriveSeconds_, 1.f);
    } else if (!forward || rpm < 0.8f * baseMaxRPM_) {
        overdriveHoldTime_ = 0;
        overdriveStretch_ = std::max(overdriveStretch_ - 8 * seconds / topSpeedOverdriveSeconds_, 0.f);
    }
    maxRPM = baseMaxRPM_ * (1 + (topSpeedOverdriveMultiplier_ - 1) * overdriveStretch_);
}

// ---- Clutch

void Drivetrain::DisengageClutch() {
    clutchPosition = 0;
    if (allowClutch_) clutch_.clutchPosition = 0;
}

void Drivetrain::SetAllowClutch(bool allow) {
    allowClutch_ = allow;
    if (allow) EngageClutch(Time::Delta());
    else clutch_.clutchPosition = 0;
}

void Drivetrain::OperateClutch(float seconds) {
    const bool wanted = (rpm > engageRPM || engaging_) && autoClutch && clutchPosition != 1;
    if (wanted && carcontroller_->handbrake == 0 && ratio != 0 && !changingGear) EngageClutch(seconds);
    else engaging_ = false;
    if (rpm <= disengageRPM && !engaging_ && autoClutch) DisengageClutch();
}

void Drivetrain::EngageClutch(float seconds) {
    if (!engaging_) {
        const bool startingOff = gear == first || gear == firstReverse;
        clutchPosition = startingOff ? Clamp01(startEngage + (rpm - engageRPM) / maxRPM) : 0;
        mengageSpeed_ = startingOff ? engageSpeed : 0.25f * engageSpeed;
        engaging_ = true;
    } else if (rpm <= minRPM) {
        engaging_ = false;
    } else {
        clutchPosition = Clamp01(clutchPosition + seconds / mengageSpeed_);
        engaging_ = clutchPosition != 1;
    }
    if (allowClutch_) clutch_.clutchPosition = clutchPosition;
}

void Drivetrain::AdjustClutchThreshold(float seconds) {
    if (clutch_.locked || clutchPosition == 0)
        clutchThreshold_ = clutchThreshold_ < thresholdLimit_ ? clutchThreshold_ + 0.1f * seconds : thresholdLimit_;
    else clutchThreshold_ = std::clamp(rpm / rpmFactor_ * std::max(powerMultiplier, 1.f), 0.f, thresholdLimit_);
    clutch_.threshold = clutchThreshold_;
}

// ---- Engine and wheels

void Drivetrain::FindEngineTorque() {
    // While the player holds the clutch for a launch, a limiter lets the engine swing below its rated speed.
    if (allowClutch_) clutchOutLimiterCut_ = false;
    else if (rpm >= maxPowerRPM) clutchOutLimiterCut_ = true;
    else if (rpm <= maxPowerRPM - ClutchOutLimiterDropRPM) clutchOutLimiterCut_ = false;
    torque = clutchOutLimiterCut_ ? 0 : CalcEngineTorqueInt(powerMultiplier, rpm) * throttle * damagePowerScale;
    frictionTorque = CalcEngineFrictionTorque(powerMultiplier, rpm);
}

// Wheels on their bare rims don't count, as long as another one has a tyre.
Drivetrain::Differential Drivetrain::AverageWheels() {
    const auto tyres =
        std::ranges::count_if(poweredWheels_, [](const auto& wheel) { return wheel->Enabled() && !wheel->rimRide; });
    ignoreRims_ = tyres > 0;
    Differential differential{tyres > 0 ? 1 / float(tyres) : drivetrainFraction_, 0};
    for (const Ref<Wheel>& wheel : poweredWheels_)
        if (InDifferential(*wheel)) differential.meanSpeed += differential.share * wheel->angularVelocity;
    return differential;
}

void Drivetrain::Deliver(Wheel& wheel, float given, float inertia, float friction) const {
    const bool cut = DriveDisconnected(wheel);
    wheel.driveTorque = cut ? 0 : given * AxleScale(wheel) * WheelDamageScale(wheel);
    wheel.drivetrainInertia = cut ? 0 : inertia;
    wheel.driveFrictionTorque = cut ? 0 : friction;
}

// Runs the engine in neutral, or with the clutch open: engine and wheels turn on their own.
void Drivetrain::RunFree(const Differential& differential, float seconds) {
    if (autoClutch) DisengageClutch();
    ratio = 0;
    engineAngularVelo += (torque - frictionTorque) / engineInertia_ * seconds;
    for (const Ref<Wheel>& wheel : poweredWheels_) {
        if (!wheel->Enabled()) continue;
        float locking = 0;
        if (InDifferential(*wheel)) {
            locking = differential.meanSpeed - wheel->angularVelocity;
            slipRatio += differential.share * wheel->contact.slipRatio;
            idealSlipRatio += differential.share * wheel->contact.idealSlipRatio;
        }
        Deliver(*wheel, locking, drivetrainInertia, 0);
    }
}

void Drivetrain::Drive(const Differential& differential, float seconds) {
    const bool startingOff = gear == first || gear == firstReverse;
    const float net = torque - frictionTorque - (startingOff ? 0.5f : 1) * clutchDrag;
    const float passed = clutch_.locked ? torque : clutchDrag;
    const float inertia = clutch_.locked ? engineInertia_ + drivetrainInertia : drivetrainInertia;
    engineAngularVelo += net / (clutch_.locked ? inertia : engineInertia_) * seconds;

    const float fastest = maxRPM * kRpmToSpeed / std::abs(ratio), f = drivetrainFraction_;
    for (const Ref<Wheel>& wheel : poweredWheels_) {
        if (!wheel->Enabled()) continue;
        float locking = 0;
        if (InDifferential(*wheel)) {
            if (wheel->angularVelocity * (ratio < 0 ? -1.f : 1.f) > fastest)
                wheel->angularVelocity = ratio < 0 ? -fastest : fastest;
            locking = differential.meanSpeed - wheel->angularVelocity;
            slipRatio += differential.share * wheel->contact.slipRatio;
            idealSlipRatio += differential.share * wheel->contact.idealSlipRatio;
        }
        Deliver(*wheel, locking + f * ratio * passed, f * inertia * ratio * ratio, f * std::abs(ratio) * frictionTorque);
    }
}

bool Drivetrain::OnGround() const {
    return std::ranges::any_of(poweredWheels_,
                               [](const auto& wheel) { return wheel->Enabled() && wheel->contact.onGroundDown; });
}
bool Drivetrain::InDifferential(const Wheel& wheel) const { return wheel.Enabled() && !(ignoreRims_ && wheel.rimRide); }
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
        gearRatios[gear] < 0 && Dot(carcontroller_->back->Velocity(), carcontroller_->GetTransform().Forward()) > 0.5f;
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
    t.Field("rpm", &Drivetrain::rpm).Passing().With(Watch{"Truck", 0, 9000, Watch::Root});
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
    t.Field("clutchHold", &Drivetrain::clutchHold);
    t.Method("Shift", &Drivetrain::Shift).Takes({"gear"});
    t.Method("ShiftUp", &Drivetrain::ShiftUp);
    t.Method("ShiftDown", &Drivetrain::ShiftDown);
    t.Method("StartEngine", &Drivetrain::StartEngine);
    t.Method("DisengageClutch", &Drivetrain::DisengageClutch);
    t.Method("CalcEnginePowerMax", &Drivetrain::CalcEnginePowerMax);
}

}  // namespace game
