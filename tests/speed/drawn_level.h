#pragma once

#include <map>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Collider;
class Renderer;
class SceneObject;
struct Hit;
}  // namespace engine

namespace game::speed {

// Everything visible in a level, for rays. Many things that hide a truck have no collider, such as treetops and stands.
// Things that are moved by physics are represented by their own colliders.
class DrawnLevel {
public:
    using Vec3 = engine::Vec3;

    bool looseHides = true;  // whether things count that moved during the drive. A recording shows them elsewhere

    DrawnLevel();
    ~DrawnLevel();
    DrawnLevel(const DrawnLevel&) = delete;

    // The thing between the two positions; nullptr: nothing. Things very close to the point don't count, such as the ground
    // below a tyre.
    const engine::SceneObject* Hider(Vec3 eye, Vec3 point) const;
    // The object that contains this point: something solid, a truck, or the ground above it. nullptr: none.
    const engine::SceneObject* Holder(Vec3 eye) const;

private:
    struct Copy {
        engine::Ref<engine::Renderer> of;
        bool isGround;
        bool opensNearby;  // its shader makes it transparent near the camera
    };
    struct Face {
        Vec3 point, normal;
        float distance;
        const Copy* copy;
        bool towards;  // the ray hits the front of the surface
    };

    const engine::SceneObject* GroundAbove(Vec3 eye) const;
    void Add(engine::Renderer&);
    Face Described(const engine::Hit&, Vec3 way) const;
    // Calls `each` for each hit, until that returns true.
    template <class F> void Pass(Vec3 eye, Vec3 way, float length, F each) const;

    std::map<const engine::Collider*, Copy> copies_;
    std::vector<engine::Ref<engine::Object>> objects_;
};

}  // namespace game::speed
