#pragma once

#include "engine/core/maths.h"

namespace engine {
class Transform;
}

namespace game {

// How a truck moves that is put from place to place in each frame, as in replays. Physics takes it for one at rest.
class PlacedMotion {
public:
    using Vec3 = engine::Vec3;

    explicit PlacedMotion(const engine::Transform&);

    // Call it once a frame. False: the speeds don't follow from those before, since the truck has jumped or just begun.
    bool Follow(const engine::Transform&, float seconds);

    Vec3 VelocityAt(Vec3 point) const { return velocity_ + Cross(spin_, point - position_); }
    Vec3 Spin() const { return spin_; }  // rad/s

private:
    Vec3 position_;
    engine::Quat rotation_;
    Vec3 velocity_, spin_;
    bool moves_ = false;  // whether the speeds are known
};

}  // namespace game
