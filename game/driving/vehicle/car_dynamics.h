#pragma once

#include <string>
#include <vector>

#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;
class Drivetrain;
class Wheel;
class Wheels;

// A truck's anti-roll bars, which of its weight the wheels carry, and its speed. For all springs and dampers that count,
// see tests/game/driving/handling/README.md.
class CarDynamics final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    std::string setup;  // a preset in car_dynamics.cpp, such as "monster". It overrides what the template says
    std::string tires;  // has no effect: all names give the same tyres

    // ---- How it drives ----
    float antiRollBarRateFront = 20000, antiRollBarRateRear = 10000;  // N/m
    float dampAbsRoadVelo = 7;                // m/s: tyres answer to slip at least as fast as they do at this speed
    float frontRearWeightRepartition = 0.5f;  // share of the front axle
    float wheelsGripCoefficent = 1;
    float steeringFadeSpeed = 1000;  // km/h: beyond it, the wheels turn less than their full angle
    float brakeShare = 1;   // share of the brakes' torque that acts on wheels on the ground. With all of it, they lock
    float springShare = 1;  // factor of the springs between chassis and axles
    float airReaction = 0;  // how much of a wheel's change of spin turns the truck in the air; 1 is all

    // ---- No force reads these: presets set them, and wheels get some of them ----
    float suspensionTravelFront = 0.2f, suspensionTravelRear = 0.2f;
    float suspensionRateFront = 20000, suspensionRateRear = 20000;
    float bumpRateFront = 4000, bumpRateRear = 4000;
    float reboundRateFront = 4000, reboundRateRear = 4000;
    float brakeFrictionTorque = 1500, frontRearBrakeBalance = 0.65f;
    float tireRate = 1500, tireDamping = 50, tireDampingLow = 1500;
    bool tridimensionalTire = false, arcadeMode = false;

    // ---- What it finds ----
    float velo = 0;  // m/s
    std::vector<Ref<Wheel>> allWheels, frontWheels, rearWheels, otherWheels;
    struct {
        bool front = true, back = true, chassis = true;
    } borne;                // the bodies whose weight the wheels carry
    bool airborne = false;  // no wheel is on the ground
    float footing = 1;      // 1: it stands on its wheels, or has flown off them; 0: it has fallen over
    float pedalsTurn = 0;   // the share of airReaction that counts in this flight
    bool ok = true;         // false: its wheels are not complete, so it does nothing

    void Initialise();
    void DeInitialise();
    void LoadSetUp(const std::string& name);  // an unknown name changes nothing
    void SetCarParams();                      // gives the values to the wheels
    void SetTires(const std::string& name);
    void SetBrakes();           // shares brakeFrictionTorque between the axles
    float LateralSlip() const;  // slip of the wheel that slips most, with its sign

    void OnPhysics() override;

    static void Describe(engine::Type<CarDynamics>&);

private:
    bool CheckWheels() const;
    void WatchFooting();
    float FlipIntent() const;
    void ShareWeight();

    Ref<Drivetrain> drivetrain_;
    Ref<TruckRoot> carcontroller_;
    Ref<Wheels> wheels_;
    bool started_ = false;
};

}  // namespace game
