#pragma once

#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/core/task.h"

namespace engine {
class Mesh;
class MeshCollider;
}  // namespace engine

namespace game {

// The solid shape of a thing that is crushed. It follows the dents: a flat car does not hold a wheel up as high as before.
class CrushCollider : public std::enable_shared_from_this<CrushCollider> {
public:
    explicit CrushCollider(engine::MeshCollider&);  // gives it a mesh of its own
    ~CrushCollider();

    struct Dent {
        engine::Vec3 centre, push;  // the push is as deep as the middle of the dent
        float perMetre, reach;      // how fast it gets shallower, and where it ends
        float most;                 // of all dents together
    };
    void Press(const Dent&);
    void Restore();

private:
    void Rebuild();  // soon, on a worker; any number of calls meanwhile make one more
    engine::Task<> Baking();

    engine::Ref<engine::MeshCollider> collider;
    engine::Ref<engine::Mesh> mesh;
    std::vector<engine::Vec3> rest, now;
    std::vector<float> pressed;
    bool wanted = false, baking = false;
};

// Makes contacts with crushable things soft where they are whole, and hard where they are flat; and lets wheels and axles
// climb their sides.
void SoftenCrushContacts(engine::MeshCollider&);

}  // namespace game
