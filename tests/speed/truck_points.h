#pragma once

#include <array>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "tests/speed/drawn_level.h"

namespace engine {
class Camera;
class Transform;
}  // namespace engine

namespace game {
class TruckRoot;
}

namespace game::speed {

// Points all over a truck, to measure how much of it a camera shows.
class TruckPoints {
public:
    static constexpr std::size_t kCount = 48;
    using Places = std::array<engine::Vec3, kCount>;

    explicit TruckPoints(const TruckRoot&);  // the truck must be undamaged

    Places Now() const;                                    // the positions in the world
    Places At(engine::Vec3 position, engine::Quat) const;  // the positions if the undamaged truck stood there

    struct Sight {
        float share = 0;  // the share of the truck that is visible
        // The thing that hides the rest, or a part of it; nullptr: the rest is outside of the picture
        const engine::SceneObject* hider = nullptr;
    };
    static Sight InSight(const engine::Camera&, const Places&, const DrawnLevel&);

private:
    struct Point {
        engine::Ref<engine::Transform> on;
        engine::Vec3 there, onTruck;
    };
    std::array<Point, kCount> points_;
};

}  // namespace game::speed
