#pragma once

#include "engine/scene/behaviour.h"

// The three bodies of a truck: chassis, front axle and back axle.
namespace game {

class TruckChassis final : public engine::Behaviour {
public:
    static void Describe(engine::Type<TruckChassis>&);
};

class TruckFront final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> centerOfMass, suspensionPivotLeft, suspensionPivotRight;
    bool hasRigidbody = true;  // false: the back body carries the front wheels too

    static void Describe(engine::Type<TruckFront>&);
};

class TruckBack final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> centerOfMass, suspensionPivotLeft, suspensionPivotRight;

    static void Describe(engine::Type<TruckBack>&);
};

}  // namespace game
