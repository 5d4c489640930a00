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

// Points all over a truck, by which a camera's picture of it is measured.
class TruckPoints {
public:
    static constexpr std::size_t kCount = 48;
    using Places = std::array<engine::Vec3, kCount>;

    explicit TruckPoints(const TruckRoot&);  // which stands there whole

    Places Now() const;                                    // in the world
    Places At(engine::Vec3 position, engine::Quat) const;  // of the truck, as it was at first

    struct Sight {
        float share = 0;  // of the truck that the picture shows
        // What hides the rest, or a part of it; nullptr: the edge of the picture does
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
