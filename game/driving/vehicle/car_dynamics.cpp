#include "game/driving/vehicle/car_dynamics.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

#include "engine/core/log.h"
#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_grip.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {
namespace {

using Value = std::optional<float>;  // none: the value isn't changed

struct Pair {
    Value front, rear;
};

// Only the first four values change how a truck drives.
struct Preset {
    std::string_view name;
    float grip;
    Pair antiRoll;
    Value dampAbsRoadVelo;

    float travel;
    Pair spring, bump, rebound;
    Value tireRate;
    Value power;  // replaced by that of the truck's engine
    std::optional<bool> steerAssistance, tcs, esp;
};

constexpr Value kStays;
constexpr Preset kPresets[] = {
    // clang-format off
    // name, grip, anti-roll bars, speed;       travel, springs, bump and rebound dampers, tyre, power, aids
    {"drift",     1.2f, {},             1,      0.27f, {25000, 28000}, {2000, 2800}, {4000, 5000}, kStays, 1, false, false, false},
    {"205",       1,    {4000, 4000},   7,      0.27f, {18000, 19000}, {3500, 4000}, {6000, 7000}, 0, 1, true, true, false},
    {"clio",      1,    {2000, 6000},   7,      0.27f, {20000, 19000}, {3500, 4000}, {6000, 7000}, 0, 1, true, true, false},
    {"monster",   1.6f, {5000, 5000},   10,     0.8f, {60000, 60000}, {6000, 6000}, {12000, 12000}, 1500000, kStays, false, false, false},
    {"gmc",       0.2f, {10000, 5000},  4,      0.5f, {60000, 60000}, {3000, 3000}, {6000, 12000}, 100, 1, true, false, false},
    {"catamount", 1,    {4000, 6000},   7,      0.29f, {30000, 30000}, {3000, 4500}, {6000, 9000}, 0, 1, true, true, true},
    {"ferrari",   1,    {10000, 10000}, 7,      0.2f, {30000, 30000}, {3000, 4500}, {6000, 9000}, 0, 1, true, true, true},
    {"drag",      3,    {},             kStays, 0.4f, {10000, 16000}, {1000, 1000}, {1000, 1000}, kStays, 3, {}, {}, {}},
    // clang-format on
};

void Apply(Pair from, float& front, float& rear) {
    front = from.front.value_or(front);
    rear = from.rear.value_or(rear);
}

}  // namespace

void CarDynamics::Initialise() {
    drivetrain_ = Get<Drivetrain>();
    carcontroller_ = Get<TruckRoot>();
    wheels_ = Get<Wheels>();
    ok = CheckWheels();
    if (!ok) return;
    allWheels = wheels_->allWheels;
    frontWheels = wheels_->frontWheels;
    rearWheels = wheels_->rearWheels;
    otherWheels = wheels_->otherWheels;
    LoadSetUp(setup);
    started_ = true;
}

bool CarDynamics::CheckWheels() const {
    const auto missing = [&](std::string_view message) {
        Log::Error(message, this);
        return false;
    };
    if (!wheels_) return missing("A Wheels component is required");
    if (!wheels_->frontLeftWheel) return missing("wheels.frontLeftWheel must be assigned to the front left car wheel");
    if (!wheels_->frontRightWheel) return missing("wheels.frontRightWheel must be assigned to the right left car wheel");
    if (!wheels_->rearLeftWheel) return missing("wheels.rearLeftWheel must be assigned to the rear left car wheel");
    if (!wheels_->rearRightWheel) return missing("wheels.rearRightWheel must be assigned to the rear right car wheel");
    return !wheels_->allWheels.empty();
}

void CarDynamics::DeInitialise() { started_ = ok = false; }

void CarDynamics::LoadSetUp(const std::string& name) {
    const auto preset = std::ranges::find(kPresets, name, &Preset::name);
    if (preset != std::end(kPresets)) {
        suspensionTravelFront = suspensionTravelRear = preset->travel;
        Apply(preset->spring, suspensionRateFront, suspensionRateRear);
        Apply(preset->bump, bumpRateFront, bumpRateRear);
        Apply(preset->rebound, reboundRateFront, reboundRateRear);
        Apply(preset->antiRoll, antiRollBarRateFront, antiRollBarRateRear);
        wheelsGripCoefficent = preset->grip;
        tireRate = preset->tireRate.value_or(tireRate);
        dampAbsRoadVelo = preset->dampAbsRoadVelo.value_or(dampAbsRoadVelo);
        if (preset->name == "drift") arcadeMode = true;
        if (preset->name == "ferrari") tires = "sim";
        if (preset->name == "monster") tireDamping = 500, tireDampingLow = 2500;
        if (drivetrain_) {
            drivetrain_->powerMultiplier = preset->power.value_or(drivetrain_->powerMultiplier);
            if (preset->name != "drag") drivetrain_->automatic = true;
        }
        if (carcontroller_) {
            carcontroller_->aids->steerAssistance = preset->steerAssistance.value_or(carcontroller_->aids->steerAssistance);
            carcontroller_->aids->tcs = preset->tcs.value_or(carcontroller_->aids->tcs);
            carcontroller_->aids->esp = preset->esp.value_or(carcontroller_->aids->esp);
        }
    }
    if (drivetrain_) drivetrain_->CalcIdleThrottle();
    SetCarParams();
}

void CarDynamics::SetCarParams() {
    const auto set = [&](const std::vector<Ref<Wheel>>& group, float spring, float bump, float rebound) {
        for (const Ref<Wheel>& wheel : group) {
            wheel->gripFactor = wheelsGripCoefficent;
            wheel->suspensionRate = wheel->originalSuspensionRate = spring;
            wheel->bumpRate = bump;
            wheel->reboundRate = rebound;
        }
    };
    set(frontWheels, suspensionRateFront, bumpRateFront, reboundRateFront);
    set(rearWheels, suspensionRateRear, bumpRateRear, reboundRateRear);
    set(otherWheels, suspensionRateRear, bumpRateRear, reboundRateRear);
}

void CarDynamics::SetTires(const std::string& name) {
    for (const Ref<Wheel>& wheel : allWheels) wheel->grip->LoadTiresData(name);
}

void CarDynamics::SetBrakes() {
    frontRearBrakeBalance = Clamp01(frontRearBrakeBalance);
    const auto set = [&](const std::vector<Ref<Wheel>>& group, float share) {
        for (const Ref<Wheel>& wheel : group) wheel->brakeFrictionTorque = 2 * std::min(share, 0.5f) * brakeFrictionTorque;
    };
    set(frontWheels, frontRearBrakeBalance);
    set(rearWheels, 1 - frontRearBrakeBalance);
    set(otherWheels, 1 - frontRearBrakeBalance);
}

float CarDynamics::LateralSlip() const {
    float most = 0;
    for (const Ref<Wheel>& wheel : allWheels)
        if (std::abs(most) < std::abs(wheel->contact.lateralSlip)) most = wheel->contact.lateralSlip;
    return most;
}

void CarDynamics::OnPhysics() {
    if (!started_) return;
    const auto bar = [](const std::vector<Ref<Wheel>>& axle, float rate) {
        const float force = (axle[0]->contact.compression - axle[1]->contact.compression) * rate;
        axle[0]->antiRollBarForce = force;
        axle[1]->antiRollBarForce = -force;
    };
    bar(frontWheels, antiRollBarRateFront);
    bar(rearWheels, antiRollBarRateRear);
    velo = Length(carcontroller_->front->Velocity());
    const bool wasAirborne = std::exchange(
        airborne, std::ranges::none_of(allWheels, [](const auto& wheel) { return wheel->contact.onGroundDown; }));
    WatchFooting();
    // The ground takes the spin of a wheel that touches it for a moment, and in the air the engine gives it back. At each bounce
    // that would turn the truck on, so with an open throttle it would never come to rest.
    if (airborne && !wasAirborne) pedalsTurn = footing * airReaction * FlipIntent();
    ShareWeight();
}

// A truck that rolls over loses its footing within a few touches of the ground. One that is balanced on some of its wheels keeps
// it, however far it leans, and so does one that leaves a ramp with its nose straight up.
void CarDynamics::WatchFooting() {
    constexpr float kStands = 0.7f, kOnSide = 0.3f;  // the y of the truck's up vector
    constexpr float kLoses = 0.3f, kRegains = 1;     // seconds on the ground
    constexpr float kTumbles = 1.5f;                 // rad/s, over its nose or its side
    const Transform& truck = carcontroller_->GetTransform();
    const float up = truck.Up().y;
    const auto down = std::ranges::count_if(allWheels, [](const auto& wheel) { return wheel->contact.onGroundDown; });
    if (up > kStands && down >= 3) footing = std::min(footing + Time::Delta() / kRegains, 1.f);
    if (up > kOnSide) return;
    const Vec3 spin = truck.DirectionToLocal(carcontroller_->chassis->Spin());
    const DamageController* const damage = carcontroller_->damageController.Get();
    if ((damage && damage->TouchesGround()) || (down > 0 && up < 0 && std::hypot(spin.x, spin.z) > kTumbles))
        footing = std::max(footing - Time::Delta() / kLoses, 0.f);
}

// Whoever keeps their foot down over a plain jump must not end on the roof: the pedals have their say in the air only after a
// take-off that is steep enough for a flip.
float CarDynamics::FlipIntent() const {
    constexpr float kPlainJump = 11, kFlipRamp = 17;  // degrees, nose up or down
    const float slope = std::abs(std::asin(carcontroller_->GetTransform().Forward().y)) / kRadians;
    return Clamp01((slope - kPlainJump) / (kFlipRamp - kPlainJump));
}

// Each wheel presses on its axle with a quarter of the truck's weight. A body that had its own beside that would fall twice
// as fast as anything else, so it is borne here, until wheels are gone. Bodies still say whether the world's gravity pulls
// them: zones with a gravity of their own switch that off, and then wheels weigh nothing either.
void CarDynamics::ShareWeight() {
    int carrying = 0;
    for (int i = 0; i < 4; i++) carrying |= (!allWheels[i]->broken && !allWheels[i]->rimRide) << i;
    borne = {(carrying & 3) == 3, (carrying & 12) == 12, std::popcount(unsigned(carrying)) >= 3};
    const auto bear = [](bool on, Body& body) {
        if (on && body.UsesGravity()) body.AddForce(-Physics::Gravity(), Push::Acceleration);
    };
    bear(borne.front, *carcontroller_->front);
    bear(borne.back, *carcontroller_->back);
    bear(borne.chassis, *carcontroller_->chassis);
}

void CarDynamics::Describe(Type<CarDynamics>& t) {
    t.Name("CarDynamics").Base<Behaviour>();
    t.Field("setup", &CarDynamics::setup);
    t.Field("tires", &CarDynamics::tires);
    t.Field("frontRearWeightRepartition", &CarDynamics::frontRearWeightRepartition);
    t.Field("antiRollBarRateFront", &CarDynamics::antiRollBarRateFront);
    t.Field("antiRollBarRateRear", &CarDynamics::antiRollBarRateRear);
    t.Field("dampAbsRoadVelo", &CarDynamics::dampAbsRoadVelo);
    t.Field("wheelsGripCoefficent", &CarDynamics::wheelsGripCoefficent);
    t.Field("steeringFadeSpeed", &CarDynamics::steeringFadeSpeed);
    t.Field("brakeShare", &CarDynamics::brakeShare);
    t.Field("springShare", &CarDynamics::springShare);
    t.Field("airReaction", &CarDynamics::airReaction);
    t.Method("LoadSetUp", &CarDynamics::LoadSetUp).Takes({"name"});
    t.Method("SetCarParams", &CarDynamics::SetCarParams);
    t.Method("SetTires", &CarDynamics::SetTires).Takes({"name"});
    t.Method("SetBrakes", &CarDynamics::SetBrakes);
    t.Method("LateralSlip", &CarDynamics::LateralSlip);
}

}  // namespace game
