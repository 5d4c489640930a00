#pragma once

#include "engine/core/maths.h"
#include "game/driving/vehicle/drivetrain.h"
#include "tests/game/driving/truck_fixture.h"

namespace game {

// A shipped truck with a body, a new player's steering and somebody at the keys. Speeds in km/h.
// To try values without editing templates, name them: TUNE="CarController.centerOfMassOffset=0,0.4,0;Wheel.radius=0.9"
class TestTruck {
public:
    explicit TestTruck(engine::Vec3 at, engine::Quat rotation = {}, float horsepower = 800,
                       const TruckAsset* model = nullptr, const std::string& chassis = "Gravelmaw");
    ~TestTruck();
    TestTruck(const TestTruck&) = delete;

    TruckRoot& operator*() const { return truck_; }
    TruckRoot* operator->() const { return &truck_; }

    float Speed() const;
    float Heading() const;  // degrees
    float Tilt() const;     // of its own up from the world's, degrees
    float Roll() const;     // degrees, to the left above 0
    float NoseUp() const;   // degrees
    engine::Vec3 Place() const;
    int WheelsDown() const;
    bool OnWheels() const { return Tilt() < 50 && WheelsDown() >= 3; }

    void Launch(engine::Vec3 velocity);                 // m/s, with its wheels turning as fast
    void Accelerate(float speed, float patience = 20);  // until it is that fast, or so many seconds have passed
    float MetresToAStop(float* dive = nullptr);         // and how far its nose went down, in degrees
    void Keep(float speed);                             // with the keys, as a player would: call it each frame

    InputBase& keys;

private:
    TruckRoot& truck_;
};

}  // namespace game
