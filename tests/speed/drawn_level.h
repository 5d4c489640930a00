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

// All that is drawn of a level, for rays: much of what hides a truck has no collider, such as treetops and stands. Things that
// move by physics count by their own colliders.
class DrawnLevel {
public:
    using Vec3 = engine::Vec3;

    bool looseHides = true;  // also things that moved while it was driven: a recording has them elsewhere

    DrawnLevel();
    ~DrawnLevel();
    DrawnLevel(const DrawnLevel&) = delete;

    // What stands in the way; nullptr: nothing. Close before the point, such as the ground below a tyre, doesn't count.
    const engine::SceneObject* Hider(Vec3 eye, Vec3 point) const;
    // The object that contains this point: something solid, a truck, or the ground above it. nullptr: none.
    const engine::SceneObject* Holder(Vec3 eye) const;

private:
    struct Copy {
        engine::Ref<engine::Renderer> of;
        bool isGround;
        bool opensNearby;  // the shader makes it transparent near the camera
    };
    struct Face {
        Vec3 point, normal;
        float distance;
        const Copy* copy;
        bool towards;  // who looks sees its front
    };

    const engine::SceneObject* GroundAbove(Vec3 eye) const;
    void Add(engine::Renderer&);
    Face Described(const engine::Hit&, Vec3 way) const;
    template <class F> void Pass(Vec3 eye, Vec3 way, float length, F each) const;  // goes on until `each` returns true

    std::map<const engine::Collider*, Copy> copies_;
    std::vector<engine::Ref<engine::Object>> objects_;
};

}  // namespace game::speed
