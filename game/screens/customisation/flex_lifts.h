#pragma once

#include <vector>

#include "engine/core/object.h"

namespace engine {
class Body;
}

namespace game {

class TruckRoot;
class Wheel;

// Two lifts that come out of the floor under opposite corners of a truck, to twist its axles. They are removed together with
// this object.
class FlexLifts {
public:
    static constexpr float LiftHeight = 1, LiftRiseSeconds = 1.2f;

    FlexLifts() = default;
    FlexLifts(const FlexLifts&) = delete;
    ~FlexLifts() { Remove(); }

    bool Spawn(const TruckRoot&);       // creates the lifts, unless they exist. False: the truck has no wheel to lift
    bool Move(bool up, float seconds);  // false: the lifts are down, and were removed
    void Remove();

private:
    struct Lift {
        engine::Ref<engine::Body> body;
        engine::Ref<Wheel> wheel;
    };
    void FollowWheels() const;

    std::vector<Lift> lifts_;
    float liftBuriedY_ = 0, liftRise_ = 0;
};

}  // namespace game
