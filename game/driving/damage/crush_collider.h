#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "engine/core/task.h"

namespace engine {
class Mesh;
class MeshCollider;
class Transform;
}  // namespace engine

namespace game {

class DamageTarget;

// A tyre presses a surface in for as long as it stands on it.
struct ElasticPush {
    engine::Vec3 centre, push;
    float radius;
    float share;  // of the way that is made now

    bool Move(engine::Vec3 rest, engine::Vec3 dented, engine::Vec3& shown) const;  // false: it lies outside
};

// Hands the new shape of its own mesh to a collider: soon, prepared on a worker, and not more often than it is worth.
class ColliderBaker {
public:
    ColliderBaker(engine::MeshCollider&, engine::Mesh& own, double interval);
    ~ColliderBaker();

    void Rebuild(std::span<const engine::Vec3> points);  // any number of calls during one bake make one more

    engine::Ref<engine::MeshCollider> collider;
    engine::Ref<engine::Mesh> mesh;

private:
    struct Wish {
        std::vector<engine::Vec3> points;
        bool wanted = false, baking = false;
    };
    static engine::Task<> Baking(std::shared_ptr<Wish>, engine::Ref<engine::MeshCollider>, engine::Ref<engine::Mesh>,
                                 double interval);

    std::shared_ptr<Wish> wish_ = std::make_shared<Wish>();  // a bake may outlive this
    double interval_;                                        // seconds
};

// The solid shape of a thing that is crushed. It follows the dents: a flat car does not hold a wheel up as high as before.
class CrushCollider {
public:
    explicit CrushCollider(engine::MeshCollider&);

    struct Dent {
        engine::Vec3 centre, push;  // the push is as deep as the middle of the dent
        float perMetre, reach;      // how fast it gets shallower, and where it ends
        float most;                 // of all dents together
        float floor;                // nothing is pushed below this height
    };
    void Press(const engine::Transform& space, const Dent&);
    void Restore();

    // The surface that wheels ride on lags behind the dents, so that they sink in smoothly. Hollow colliders only.
    std::optional<engine::Vec3> SurfacePoint(int triangle, engine::Vec3 weights) const;
    void PushSurface(const ElasticPush&);
    bool EaseSurface(float share);  // false: it has arrived

private:
    ColliderBaker baker;
    std::vector<engine::Vec3> rest, now, surface;
    std::vector<float> pressed;
};

// Makes contacts with a crushable thing soft where it is whole, and hard where it is flat; and lets wheels and axles climb
// its sides.
void RegisterCrushableContacts(DamageTarget&);

// A box that only axles meet, and that ends below the roof: they must not hang in the side of a van that the tyres crush.
void BuildTallCrushableAxleSideCollision(engine::Transform& thing, const engine::Bounds& ofItsMesh);

}  // namespace game
