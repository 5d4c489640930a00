#pragma once

#include "engine/core/maths.h"
#include "game/driving/vehicle/drivetrain.h"
#include "tests/game/driving/truck_fixture.h"

namespace game {

// One of the game's trucks with a body, a new player's steering settings, and a driver who uses keys. Speeds are in km/h.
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
    float Tilt() const;     // the angle between its own up and the world's, in degrees
    float Roll() const;     // degrees; positive: to the left
    float NoseUp() const;   // degrees
    engine::Vec3 Place() const;
    int WheelsDown() const;
    bool OnWheels() const { return Tilt() < 50 && WheelsDown() >= 3; }

    void Launch(engine::Vec3 velocity);                 // in m/s. Its wheels rotate accordingly
    void Accelerate(float speed, float patience = 20);  // until it reaches the speed, at most for so many seconds
    float MetresToAStop(float* dive = nullptr);         // brakes. `dive`: by how many degrees its nose went down
    // Keeps the speed with the keys, like a player. Call it in each frame.
    void Keep(float speed);

    InputBase& keys;

private:
    TruckRoot& truck_;
};

}  // namespace game
